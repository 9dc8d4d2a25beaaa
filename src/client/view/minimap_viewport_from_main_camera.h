#pragma once
#include "engine/colliders.h"
#include "engine/component.h"
#include "world/map_followers.h"

class Camera;
class RectTransform;

// Frames the part of the minimap that the player sees in the game's view.
class MinimapViewportFromMainCamera : public Component, public MapView {
 public:
  void UpdateSeaBounds(BoxCollider& sea) override { seaBounds = sea; }

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnLateUpdate() override;

 private:
  Ref<RectTransform> iconsRoot, viewportBox;
  Ref<Camera> mainCamera;
  float minSizePx = 6, borderThickness = 2;
  Color borderColor;
  Ref<BoxCollider> seaBounds;
};
