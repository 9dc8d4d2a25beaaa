/*
 * Holds one sprite and answers Visual's questions about it: which box it fills and how it is
 * painted.
 */
#pragma once
#include "engine/draw/sprite.h"
#include "engine/draw/visual.h"

// Draws a sprite where its object stands.
class SpriteRenderer : public Visual {
 public:
  const Sprite& GetSprite() const { return sprite; }
  void SetSprite(const Sprite& value) { sprite = value; }

  void Fields(FieldVisitor& field) override;

 private:
  // Without a sprite there is no data to ask.
  Rect LocalBox() const override { return sprite ? sprite->Box() : Rect(); }
  void Draw(Painter& painter, const Affine& toScreen) const override;

  Sprite sprite;
};
