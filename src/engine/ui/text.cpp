/*
 * Shows a text and tells the layout when its wording or style changes. The setters for single
 * properties copy the style, change it and hand it to SetStyle, which ignores an equal one. The
 * box is given to the TextLayout only when it is drawn or asked for.
 */
#include "engine/ui/text.h"

#include "engine/draw/painter.h"
#include "engine/fields.h"
#include "engine/ui/input_field.h"
#include "engine/ui/layout.h"
#include "engine/world.h"

static const Registered<Text> registered;

Text::Text() {
  // Hit tests pass over it, so a label on a button leaves the pointer to the button's picture.
  pointerTarget = false;
  TextStyle style;
  style.align = TextAlign::Center;
  layout.SetStyle(style);
}

void Text::Fields(FieldVisitor& field) {
  Graphic::Fields(field);
  layout.Fields(field);
}

void Text::SetText(std::string_view text) {
  if (layout.Text() == text) return;
  layout.SetText(text);
  LayoutGroup::MarkChanged(GetObject());
}

void Text::SetStyle(const TextStyle& style) {
  if (layout.Style() == style) return;
  layout.SetStyle(style);
  LayoutGroup::MarkChanged(GetObject());
}

void Text::SetSize(float size) {
  TextStyle style = Style();
  style.size = size;
  style.smallest = style.largest = 0;
  SetStyle(style);
}
void Text::SetAutoSize(float smallest, float largest) {
  TextStyle style = Style();
  style.smallest = smallest;
  style.largest = largest;
  SetStyle(style);
}
void Text::SetAlign(TextAlign align) {
  TextStyle style = Style();
  style.align = align;
  SetStyle(style);
}
void Text::SetOverflow(TextOverflow overflow) {
  TextStyle style = Style();
  style.overflow = overflow;
  SetStyle(style);
}

const TextLayout& Text::Layout() {
  // The object may have been resized since the last drawing, so the box is measured afresh.
  layout.SetBox(RectFrame::Of(GetObject()).box.Size());
  return layout;
}

Vec2 Text::ToLayout(Vec2 screen) const {
  const RectFrame frame = RectFrame::Of(GetObject());
  // In a box whose lower left corner is (-50, -10), the local point (-40, 0) becomes (10, 10), or
  // (40, 10) once the text has scrolled by 30. Draw shifts the other way.
  return frame.toScreen.Inverse()(screen) - frame.box.Min() + Vec2{scrolled, 0};
}

Vec2 Text::PreferredSize(float width) const {
  return GetWorld().headless ? Vec2{-1, -1} : layout.PreferredSize(width);
}

void Text::Draw(Painter& painter, const RectFrame& frame, const Color& shade) {
  layout.SetBox(frame.box.Size());
  const Affine place = frame.toScreen * Affine::Place(frame.box.Min() - Vec2{scrolled, 0});
  TextLayout::Outline around;
  // Only the x distance counts here, as the outline's width. Ui::Draw leaves out its own outline
  // for texts, so there are not two.
  if (const Outline* outline = Get<Outline>(); outline && outline->IsEnabled())
    around = {outline->distance.x, outline->color};
  if (!editor) return layout.Draw(painter, place, shade, around);
  // A scrolled text may reach beyond its box, hence the clip. The caret comes first and lies under
  // the letters.
  painter.PushClip(frame.toScreen.BoxAround(frame.box));
  editor->DrawCaret(painter, place, shade);
  layout.Draw(painter, place, shade, around);
  painter.PopClip();
}
