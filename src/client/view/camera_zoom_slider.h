#pragma once
#include "engine/component.h"

class Camera;

// The slider by which the player chooses how much of the sea is seen. The level is half the view's
// height in world units, if the view is 1020 pixels high.
class CameraZoomSlider : public Component {
 public:
  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  void OnSliderChanged(float value);

  float minZoom = 3, maxZoom = 12, startZoom = 7;
  float zoomSpeed = 5;  // a second
  float targetZoom = 7;
  Ref<Camera> camera;
};
