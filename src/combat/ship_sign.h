#pragma once
#include "engine/component.h"
#include "engine/vector.h"

class SpriteRenderer;

// A picture beside the own ship that tells what it does. It keeps its size on the screen.
class ShipSign : public Component {
 public:
  void OnStart() override;

 protected:
  ShipSign(const char* name, const char* picturePath, Vec2 offset)
      : name(name), picturePath(picturePath), offset(offset) {}
  void Show(bool isShown);  // in every frame

  Ref<SpriteRenderer> sign;

 private:
  const char *const name, *const picturePath;
  const Vec2 offset;  // in units of the labels
};
