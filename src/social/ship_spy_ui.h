#pragma once
#include "client/kit/element.h"
#include "engine/component.h"
#include "engine/cooldown.h"

class Window;
struct ShipSpyResponseMessage;

// Asks a spy where somebody's ship is, on the button that opens his panel. His panel is English in
// every language.
class ShipSpyUI : public Component {
 public:
  void TogglePanel();

  void OnCreate() override;

 private:
  void Search();
  void Show(const ShipSpyResponseMessage& answer);
  void ShowResult(std::string_view text) { panel("ResultText").Write(text); }

  Element panel{nullptr};
  Ref<Window> window;
  Cooldown searching;
};
