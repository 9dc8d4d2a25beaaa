#pragma once
#include <vector>

#include "engine/component.h"
#include "engine/draw/sprite.h"

// The foam around an animal: shows one picture after another on its object.
class AnimalWaterOverlayAnimator : public Component {
 public:
  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;

 private:
  std::vector<Sprite> waterFrames;
  float framesPerSecond = 8;  // 0: it stands still
};
