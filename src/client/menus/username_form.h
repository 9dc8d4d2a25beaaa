#pragma once
#include "engine/component.h"
#include "engine/cooldown.h"

class Button;
class InputField;
class StatusLine;

// Where the captain reads his name, and may take a new one.
class UsernameForm : public Component {
 public:
  void OnAnswer(bool isChanged, const std::string& text);

  void OnCreate() override;
  void OnUpdate() override;
  void OnDisable() override;

 private:
  void Save();
  void StopWaiting();

  Ref<InputField> input;
  Ref<Button> saveButton;
  Ref<StatusLine> status;
  bool isTyped = false;  // else the field follows the ship's name
  Cooldown saving;
  RoutineHandle timeout;  // runs while the server owes an answer
};
