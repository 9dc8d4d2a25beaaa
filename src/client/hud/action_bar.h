#pragma once
#include <functional>
#include <string_view>

#include "engine/object.h"

// A button at the top of the view that offers one thing for now, and a text beside it, mostly a
// countdown. Several parts of the game may lend the same bar.
class ActionBar : public Component {
 public:
  void Show(std::string_view buttonLabel, std::string_view timerText,
            std::function<void()> onButtonClick);
  void Hide();
  bool IsShown() const { return GetObject().IsActive(); }

  void OnLateUpdate() override { Place(); }

 private:
  void Place();  // at the top of the game's view

  bool isBound = false;
  std::function<void()> action;
};
