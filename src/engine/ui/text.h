#pragma once
#include "engine/draw/text_layout.h"
#include "engine/ui/graphic.h"

class InputField;

// A text in the rectangle of its object. engine/draw/text_layout.h tells the tags. It takes no
// pointer unless told to.
class Text : public Graphic {
 public:
  Text();

  const std::string& GetText() const { return layout.Text(); }
  void SetText(std::string_view text);

  const TextStyle& Style() const { return layout.Style(); }
  void SetStyle(const TextStyle& style);
  void SetSize(float size);  // and no automatic one
  void SetAutoSize(float smallest, float largest);
  void SetAlign(TextAlign align);
  void SetOverflow(TextOverflow overflow);

  // The layout in its present box: lines, glyphs, links, bounds. Positions count from the box's
  // lower left corner.
  const TextLayout& Layout();
  Vec2 ToLayout(Vec2 screen) const;  // a point of the screen, for Layout().GlyphAt

  void Draw(Painter& painter, const RectFrame& frame, const Color& shade) override;
  Vec2 PreferredSize(float width) const override;
  void Fields(FieldVisitor& field) override;

 private:
  friend class InputField;
  TextLayout layout;
  Ref<InputField> editor;  // whose text this is: it stays in its box
  float scrolled = 0;      // and has moved to the left by this much
};
