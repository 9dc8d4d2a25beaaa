#pragma once
#include "engine/component.h"
#include "engine/draw/shapes.h"

class Json;

// Where a rectangle lies: its anchors are fractions of the parent's rectangle, its size is what it
// adds to the distance between them, its position is the way from them to its pivot.
struct RectPlace {
  Vec2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f}, pivot{0.5f, 0.5f};
  Vec2 position, sizeDelta{100, 100};
  bool operator==(const RectPlace&) const = default;

  void SetOffsets(Vec2 min, Vec2 max);  // corners, each from its anchor
  static RectPlace Filling();
};
void ReadField(const Json& json, RectPlace& place);

// A rectangle as it stands in a frame: its box around its pivot, and the way from there to screen
// pixels.
struct RectFrame {
  Rect box;
  Affine toScreen;

  RectFrame Inside(const Object& child) const;  // the frame of a child of this rectangle's object
  static RectFrame Of(const Object& object);
};

// The place of an element of the user interface, in units of its canvas. Rotation and scale are the
// object's own. Everything can be read right after it was set.
//
// In scenes "anchor" is "Center" (as if left out), "TopLeft", "Bottom", ..., "Fill", "FillTop",
// "FillLeft", ... (stretched along that side), [x, y] or [x0, y0, x1, y1]; a name sets the "pivot"
// too. Where the anchors meet, "position" and "size" count; along a stretched side it is "margins":
// [left, top, right, bottom].
class RectTransform : public Component {
 public:
  Vec2 AnchorMin() const { return place.anchorMin; }
  Vec2 AnchorMax() const { return place.anchorMax; }
  Vec2 Pivot() const { return place.pivot; }
  Vec2 AnchoredPosition() const { return place.position; }
  Vec2 SizeDelta() const { return place.sizeDelta; }
  Vec2 OffsetMin() const;
  Vec2 OffsetMax() const;

  void SetAnchors(Vec2 min, Vec2 max);
  void SetAnchors(Vec2 point) { SetAnchors(point, point); }
  void SetPivot(Vec2 pivot);
  void SetAnchoredPosition(Vec2 position);
  void SetSizeDelta(Vec2 size);
  void SetOffsets(Vec2 min, Vec2 max);
  void SetSize(Vec2 size);  // whatever the anchors are
  void Fill();              // covers the parent
  void SetPlace(const RectPlace& next);
  const RectPlace& Place() const { return place; }

  Vec2 Size() const { return Box().Size(); }
  Rect Box() const { return RectFrame::Of(GetObject()).box; }  // around the pivot

  // On the screen, in pixels.
  Vec2 ScreenPosition() const { return RectFrame::Of(GetObject()).toScreen.origin; }
  void SetScreenPosition(Vec2 pivot);
  void Corners(Vec2 (&corners)[4]) const;  // lower left, upper left, upper right, lower right
  Rect ScreenBounds() const;
  Vec2 ToScreen(Vec2 local) const { return RectFrame::Of(GetObject()).toScreen(local); }
  Vec2 ToLocal(Vec2 screen) const { return RectFrame::Of(GetObject()).toScreen.Inverse()(screen); }
  bool Contains(Vec2 screen) const { return Box().Contains(ToLocal(screen)); }

  // From the layout that holds it: nobody else has to know.
  void Arrange(const RectPlace& next) { place = next; }

  void Fields(FieldVisitor& field) override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  RectPlace place;
};
