#pragma once
#include <optional>

#include "engine/component.h"
#include "engine/draw/shapes.h"
#include "engine/ui/pointer.h"

class RectTransform;

// The joystick in the lower left corner of touch screens: it moves the free camera. The finger that
// pressed it last holds it. It is hidden while a window lies over it.
class MobileHudControls : public Component {
 public:
  static Vec2 CameraMove();  // length 0 to 1
  static Rect Place();       // on the screen; empty without a joystick

  void OnCreate() override;
  void OnUpdate() override;
  void OnDisable() override;

  void BeginJoystick(const PointerEvent& event);
  void UpdateJoystick(const PointerEvent& event);
  void EndJoystick(const PointerEvent& event);

 private:
  void LetGo();

  Ref<RectTransform> base, knob;
  std::optional<int> finger;
  Vec2 deflection;
};

// On the joystick's base: hands its pointer events on.
class MobileJoystickDrag : public Component, public PressReceiver, public DragReceiver {
 public:
  Ref<MobileHudControls> owner;

  void OnPointerDown(const PointerEvent& event) override;
  void OnPointerUp(const PointerEvent& event) override;
  bool DragsAtOnce() const override { return true; }
  void OnDrag(const PointerEvent& event) override;
};
