#pragma once
#include <string_view>

#include "engine/draw/text_layout.h"
#include "engine/draw/visual.h"

// A text in the world: a ship's name, a number that flies up. It is aligned around its object, or
// in a box centred there. Sizes and margins of its style are points, ten to a world unit;
// everything else counts in units of the object's own space.
class WorldText : public Visual {
 public:
  WorldText();

  void SetText(std::string_view text) { layout.SetText(text); }
  const std::string& Text() const { return layout.Text(); }
  void SetStyle(const TextStyle& style) { layout.SetStyle(style); }
  const TextStyle& Style() const { return layout.Style(); }
  void SetFontSize(float points);
  void SetBox(Vec2 size) { layout.SetBox(size / kPoint); }  // (0, 0) = none, without wrapping
  void SetOutline(float width, const Color& color = {0, 0, 0, 1}) {
    outline = {width / kPoint, color};
  }

  // Measured anew after each change, around the object. The edges are those of the visible
  // characters, ascender and descender the top and bottom of the first line.
  Rect TextBounds() const { return Place().BoxAround(layout.TextBounds()); }
  float Ascender() const { return Place()({0, layout.Ascender()}).y; }
  float Descender() const { return Place()({0, layout.Descender()}).y; }

  void Fields(FieldVisitor& field) override;

 private:
  static constexpr float kPoint = 0.1f;
  Affine Place() const { return Affine::Place(layout.Box() * (-kPoint / 2), 0, {kPoint, kPoint}); }
  Rect LocalBox() const override;
  void Draw(Painter& painter, const Affine& toScreen) const override;

  TextLayout layout;
  TextLayout::Outline outline;
};
