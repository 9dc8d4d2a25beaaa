#pragma once
#include "engine/object.h"

// The mouse counts as three pointers, one for each button; a finger is one by its id.
constexpr int kMousePointer = -1;

enum class PointerButton { Left, Right, Middle };

struct PointerEvent {
  int pointer = kMousePointer;
  PointerButton button = PointerButton::Left;
  Vec2 position, movement, pressPosition;  // screen pixels
  float scroll = 0;                        // notches, up is positive
  Ref<Object> target;                      // topmost object now under the pointer
  Ref<Object> dragged;                     // whose drag this is, or none
};

// Any component takes pointer events by deriving from one of these. An event goes to the nearest
// object, at or above the one under the pointer, that has such a component. The object, or one
// below it, needs a graphic that is a pointer target.
struct HoverReceiver {
  virtual void OnPointerEnter(const PointerEvent&) = 0;
  virtual void OnPointerExit(const PointerEvent&) = 0;
};
struct PressReceiver {
  virtual void OnPointerDown(const PointerEvent&) = 0;
  virtual void OnPointerUp(const PointerEvent&) {}  // wherever the pointer is by then
};
struct ClickReceiver {
  virtual void OnPointerClick(const PointerEvent&) = 0;
};
struct DragReceiver {
  virtual bool DragsAtOnce() const { return false; }  // else after some pixels of movement
  virtual void OnBeginDrag(const PointerEvent&) {}
  virtual void OnDrag(const PointerEvent&) = 0;
  virtual void OnEndDrag(const PointerEvent&) {}
};
struct DropReceiver {
  virtual void OnDrop(const PointerEvent&) = 0;  // before the source's OnEndDrag
};
struct ScrollReceiver {
  virtual void OnScroll(const PointerEvent&) = 0;
};
