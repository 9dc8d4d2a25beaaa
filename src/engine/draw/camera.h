#pragma once
#include "engine/component.h"
#include "engine/draw/shapes.h"

// Looks at the flat world from its object's place and shows it in a part of the screen. Screen
// positions are pixels from the lower left corner.
class Camera : public Component {
 public:
  static Camera* Main();  // the first active one, or none

  float halfHeight = 5;       // world units from the middle to the upper edge
  Rect viewport{0, 0, 1, 1};  // fraction of the screen
  int order = 0;              // later cameras draw over earlier ones
  Color clearColor{0.05f, 0.14f, 0.22f, 1};
  bool drawsNothing = false;  // only clears its part

  void Fields(FieldVisitor& field) override;

  Rect PixelViewport() const;
  void SetPixelViewport(const Rect& pixels);
  float Aspect() const;         // width by height, in pixels
  float PixelsPerUnit() const;  // of the world
  Rect View() const;            // the part of the world it sees

  Affine ToScreen() const;
  Vec2 WorldToScreen(Vec3 world) const { return ToScreen()(world.XY()); }
  Vec3 ScreenToWorld(Vec2 screen) const;
};
