#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// A layer of the user interface. The uppermost canvas of a subtree covers the window; one further
// below draws its part at an order of its own, or in its place when its order is 0. Disabled, it
// shows nothing and takes no pointer.
class Canvas : public Component {
 public:
  int order = 0;             // higher ones are drawn over lower ones, wherever they stand
  bool takesPointer = true;  // off: the pointer goes through to what is behind

  // An uppermost canvas scales its units so that this size fills the window; `match` weighs width
  // (0) against height (1). With a size of (0, 0) one unit is `scale` pixels.
  Vec2 referenceSize{1920, 1080};
  float match = 0.5f;
  float scale = 1;
  bool insideSafeArea = false;  // covers only what notches and rounded corners leave free
  float freeAbove = 0;          // pixels at the top that it leaves to others

  bool IsRoot() const;
  float PixelsPerUnit() const;

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
};

// Fades and locks everything below its object.
class CanvasGroup : public Component {
 public:
  float alpha = 1;
  bool interactable = true;
  bool blocksPointer = true;  // off: the pointer goes through

  void Fields(FieldVisitor& field) override;
};
