#pragma once
#include <vector>

#include "engine/draw/painter.h"
#include "engine/draw/visual.h"

// Draws triangles with a colour at each corner and, if it has one, a texture that repeats itself:
// vision fog, drifting waves. Corners are in the object's own space.
class MeshRenderer : public Visual {
 public:
  std::vector<Vertex> corners;
  std::vector<int> triangles;  // three indices each
  Vec2 textureShift;           // added to the corners' texture positions

  void SetTexture(std::shared_ptr<Texture> value) { texture = std::move(value); }
  // A rectangle around the object whose texture repeats every `tile` units.
  void SetBox(Vec2 size, Vec2 tile, const Color& color = {});

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;

 private:
  Rect LocalBox() const override;
  void Draw(Painter& painter, const Affine& toScreen) const override;
  void Vary(Vertex& corner) const;

  std::shared_ptr<Texture> texture;
  std::string texturePath;
  Vec2 size, tile{1, 1}, drift;  // drift: texture widths per second
  // Every so many units a box stretches and fades its texture differently, so that nobody sees it
  // repeat. 0 = it is even.
  float patch = 0;
  mutable std::vector<Vertex> onScreen;
};
