#pragma once
#include <string>

#include "engine/object.h"

// The list in the corner of the login panel from which the player picks a language. A scene may
// hold one of its own; otherwise it comes from a template.
class LoginLanguageSelector : public Component {
 public:
  static void EnsureExists();

  void SetLanguage(const std::string& code);
  void ToggleList();

  void OnUpdate() override;

 private:
  void BindExistingUi();
  void RefreshLabel();
};
