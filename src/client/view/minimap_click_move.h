#pragma once
#include "engine/colliders.h"
#include "engine/ui/pointer.h"
#include "world/map_followers.h"

// A click or drag on the minimap's sea moves the camera there; the ship stays.
class MinimapClickMove : public Component,
                         public MapView,
                         public PressReceiver,
                         public DragReceiver {
 public:
  void UpdateSeaBounds(BoxCollider& sea) override { seaBounds = sea; }

  void OnPointerDown(const PointerEvent& event) override { LookAt(event.position); }
  void OnDrag(const PointerEvent& event) override { LookAt(event.position); }

 private:
  void LookAt(Vec2 screen) const;

  Ref<BoxCollider> seaBounds;
};
