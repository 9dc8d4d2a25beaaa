#pragma once
#include "engine/component.h"
#include "engine/draw/shapes.h"
#include "engine/signal.h"

class Button;

// A window of the player's, on the object that is switched on and off as a whole; it is open while
// that is active, whoever switches it. What was opened or pressed last lies in front. The button
// "CloseBtn" somewhere below closes it, Escape the window in front, the end of the connection all.
class Window : public Component {
 public:
  Signal<> opened, closed;

  static bool LiesOver(const Rect& place);  // whether an open one does, on the screen

  bool IsOpen() const { return IsRunning(); }
  void Open();  // or brings it to the front
  void Close();
  void Toggle();
  void ComeToFront();

  bool closesOnEscape = true;
  Ref<Button> closeButton;

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnEnable() override;
  void OnUpdate() override;
  void OnDisable() override;
};
