#pragma once
#include "engine/ui/graphic.h"

// A bar that shrinks towards its left end. It is a picture of the scene, which has it at its full
// width, below the texts beside it.
class FillBar {
 public:
  void Bind(Object& picture);
  explicit operator bool() const { return bool(image); }
  void Show(float fraction, const Color& color);

 private:
  Ref<Image> image;
  float fullWidth = 0;
};
