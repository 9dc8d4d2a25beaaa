#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// A bar that shrinks towards its left end. It is a picture of the scene, which has it at its full
// width, below the texts beside it.
class FillBar : public Component {
 public:
  static FillBar& On(Object& picture);  // the same one every time
  void Show(float fraction, const Color& color);

 private:
  float fullWidth = 0;
};
