/*
 * Answers each question about the pointer from the first entry in the list of touches, or from the
 * mouse when that list is empty. Nothing is stored, so the answers can switch between finger and
 * mouse from one frame to the next.
 */
#include "client/view/mobile_input.h"

#include "engine/input.h"
#include "engine/ui/ui.h"

static const Touch* FirstTouch() {
  const auto& touches = Input::Get().Touches();
  return touches.empty() ? nullptr : &touches.front();
}

bool MobileInput::HasTouch() { return FirstTouch(); }

int MobileInput::Pointer() {
  const Touch* touch = FirstTouch();
  return touch ? touch->finger : kMousePointer;
}

Vec2 MobileInput::PointerPosition() {
  const Touch* touch = FirstTouch();
  return touch ? touch->position : Input::Get().MousePosition();
}

bool MobileInput::PointerDown(int mouseButton) {
  const Touch* touch = FirstTouch();
  return touch ? touch->phase == Touch::Phase::Began
               : Input::Get().WentDown(Key::Mouse0 + mouseButton);
}

bool MobileInput::PointerHeld(int mouseButton) {
  const Touch* touch = FirstTouch();
  // A finger in phase Began is down but not yet held.
  return touch ? touch->phase == Touch::Phase::Moved || touch->phase == Touch::Phase::Stationary
               : Input::Get().IsHeld(Key::Mouse0 + mouseButton);
}

bool MobileInput::IsPointerOverUI() { return Ui::Get().IsPointerOver(Pointer()); }
