#pragma once
#include "engine/component.h"
#include "engine/draw/sprite.h"
#include "engine/ui/rect_transform.h"

class Painter;
class Texture;

// Something visible in the rectangle of its object.
class Graphic : public Component {
 public:
  Color color;
  Color tint;  // multiplies the colour; buttons set it
  bool pointerTarget = true;

  virtual void Draw(Painter& painter, const RectFrame& frame, const Color& shade) = 0;
  // Whether a point of its box is part of it.
  virtual bool Covers(const RectFrame&, Vec2) const { return true; }
  // The size it would like in a layout, given a width (0 = any). Below 0: it has no wish.
  virtual Vec2 PreferredSize(float) const { return {-1, -1}; }

  void Fields(FieldVisitor& field) override;
};

// A picture, or a plain box without one. Sprites with a border keep it when they are stretched.
class Image : public Graphic {
 public:
  Sprite sprite;
  Color plain;  // multiplies the colour of the box that stands for a missing sprite
  bool sliced = true;
  bool keepAspect = false;
  bool radial = false;       // only a part of the circle is drawn, from the top, counter-clockwise
  float fill = 1;            // that part
  float alphaThreshold = 0;  // above 0, the pointer goes through the sprite's transparent parts

  void Draw(Painter& painter, const RectFrame& frame, const Color& shade) override;
  // Draws only what lies over the visible part of another image.
  void DrawInside(const Image& mask, const RectFrame& maskFrame, Painter& painter,
                  const RectFrame& frame, const Color& shade);
  bool Covers(const RectFrame& frame, Vec2 local) const override;
  void Fields(FieldVisitor& field) override;

 private:
  void DrawRadial(Painter& painter, const Rect& box, const Affine& place, Pixel pixel) const;
  Rect DrawnBox(const Rect& box) const;
  // Which place of the sprite, as a fraction, is seen at a point.
  Vec2 SpritePlaceAt(const Rect& box, Vec2 local) const;

  struct Inside {  // what DrawInside made, and from what
    Sprite picture, mask, result;
    Rect box, maskBox;
    Affine toMask;
  };
  std::unique_ptr<Inside> inside;
};

// A part of a texture.
class RawImage : public Graphic {
 public:
  std::shared_ptr<Texture> texture;
  Rect part{0, 0, 1, 1};  // fractions of the texture

  void Draw(Painter& painter, const RectFrame& frame, const Color& shade) override;
  void Fields(FieldVisitor& field) override;
  void OnCreate() override;

 private:
  std::string path;
};

// A filled outline that is star-shaped around its average point.
class Polygon : public Graphic {
 public:
  Polygon() { pointerTarget = false; }
  std::vector<Vec2> points;  // around the pivot

  void Draw(Painter& painter, const RectFrame& frame, const Color& shade) override;
  void Fields(FieldVisitor& field) override;
};

// Draws coloured copies of the object's graphic behind it, moved by plus and minus the distance.
class Outline : public Component {
 public:
  Color color{0, 0, 0, 0.5f};
  Vec2 distance{1, 1};

  void Fields(FieldVisitor& field) override;
};

// Nothing below its object is drawn or clicked outside of the object's rectangle. With an Image on
// the object, `shape` clips pictures to its visible part.
class Mask : public Component {
 public:
  bool showGraphic = true;
  bool shape = false;

  void Fields(FieldVisitor& field) override;
};
