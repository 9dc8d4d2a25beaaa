/*
 * Draws a layout measured in points through Place(), which scales it to the object's units and
 * centres its box there.
 */
#include "engine/draw/world_text.h"

#include "engine/fields.h"

static const Registered<WorldText> registered;

WorldText::WorldText() {
  TextStyle style;
  style.size = 2;
  style.align = TextAlign::Center;
  SetStyle(style);
}

void WorldText::SetFontSize(float points) {
  TextStyle next = Style();
  next.size = points;
  SetStyle(next);
}

void WorldText::Fields(FieldVisitor& field) {
  Visual::Fields(field);
  layout.Fields(field);
  field("outlineWidth", outline.width);
  field("outlineColor", outline.color);
}

Rect WorldText::LocalBox() const {
  Rect box = TextBounds();
  // An outline of 2 points makes a rim of 0.2 units, so width and height grow by 0.4.
  float rim = outline.width * kPoint;
  return {box.x - rim, box.y - rim, box.width + 2 * rim, box.height + 2 * rim};
}

void WorldText::Draw(Painter& painter, const Affine& toScreen) const {
  layout.Draw(painter, toScreen * Place(), Tint(), outline);
}
