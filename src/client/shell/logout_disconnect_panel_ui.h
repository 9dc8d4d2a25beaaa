#pragma once
#include <functional>
#include <string_view>

#include "engine/object.h"

class Button;
class Text;

// Tells that the logout is complete, and offers to log in again or to close the game.
class LogoutDisconnectPanelUI : public Component {
 public:
  void Show(std::string_view title, std::string_view note, std::function<void()> onLoginAgain,
            std::function<void()> onClose);
  void Hide() { GetObject().SetActive(false); }

  void Fields(FieldVisitor& field) override;

 private:
  Ref<Text> titleText, noteText;
  Ref<Button> loginAgainButton, closeButton;
};
