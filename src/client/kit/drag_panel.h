#pragma once
#include "engine/component.h"
#include "engine/draw/shapes.h"
#include "engine/ui/pointer.h"

class RectTransform;

// Lets the player drag its window. Wherever the window goes and however the screen changes, a part
// by which it can be dragged back stays in sight.
class DragPanel : public Component, public DragReceiver {
 public:
  void SetTopOnlyDrag(bool enabled, float topHeight);                 // by its upper strip
  void SetDragHandle(RectTransform* handle) { dragHandle = handle; }  // by this part of it only

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnLateUpdate() override { KeepWithinReach(); }
  void OnBeginDrag(const PointerEvent& event) override;
  void OnDrag(const PointerEvent& event) override;
  void OnEndDrag(const PointerEvent& event) override;

 private:
  Rect Grip() const;  // what it can be dragged by, in screen pixels
  void KeepWithinReach();
  Vec2 InParent(Vec2 screen) const;

  bool dragOnlyFromTop = false;
  float topDragHeight = 56;
  Ref<RectTransform> dragHandle;
  Ref<RectTransform> alwaysWhole;  // a part that stays in sight instead, such as the way out
  std::string remembered;          // its place outlasts a restart under this name in the settings

  bool canDrag = false;
  Vec2 dragOffset;  // from the pointer to the window's position
};
