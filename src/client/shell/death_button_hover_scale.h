/*
 * The pointer's events only set flags; OnUpdate turns them into a scale, a multiple of the one
 * found at creation.
 */
#pragma once
#include "engine/component.h"
#include "engine/ui/pointer.h"

// Lets a button swell under the pointer.
class DeathButtonHoverScale : public Component, public HoverReceiver, public PressReceiver {
 public:
  float hoverScale = 1.14f, pressedScale = 1.07f, smoothSpeed = 18;

  // Must be read before any swelling, because enabling and disabling return to it.
  void OnCreate() override { baseScale = GetObject().LocalScale(); }
  void OnEnable() override;
  void OnDisable() override { GetObject().SetLocalScale(baseScale); }
  void OnUpdate() override;

  void OnPointerEnter(const PointerEvent&) override { isHovered = true; }
  // Leaving also ends the press, so a release elsewhere can't leave the button pressed.
  void OnPointerExit(const PointerEvent&) override { isHovered = isPressed = false; }
  void OnPointerDown(const PointerEvent&) override { isPressed = true; }
  void OnPointerUp(const PointerEvent&) override { isPressed = false; }

 private:
  Vec3 baseScale{1, 1, 1};
  bool isHovered = false, isPressed = false;
};
