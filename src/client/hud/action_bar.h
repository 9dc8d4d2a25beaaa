#pragma once
#include <functional>
#include <string_view>

#include "engine/object.h"

// A button at the top of the view that offers one thing for now, and a text beside it, mostly a
// countdown. There is one for each purpose, and one at a time is seen: a bar makes way for those of
// later purposes and does not show as long as one of them does.
class ActionBar : public Component {
 public:
  enum Purpose { Jump, Teleport, Logout };
  static ActionBar* For(Purpose purpose);  // none without a HUD
  static void HideAll();

  void Show(std::string_view buttonLabel, std::string_view timerText,
            std::function<void()> onButtonClick);
  void Hide();
  bool IsShown() const { return GetObject().IsActive(); }

  void Fields(FieldVisitor& field) override;
  void OnLateUpdate() override { Place(); }

 private:
  void Place();  // at the top of the game's view

  Purpose purpose = Jump;
  bool isBound = false;
  std::function<void()> action;
};
