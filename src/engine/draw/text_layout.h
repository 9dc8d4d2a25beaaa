#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/shapes.h"

class FieldVisitor;
class Json;
class Painter;
enum class Font : uint8_t;

enum class TextAlign : uint8_t {
  TopLeft,
  Top,
  TopRight,
  Left,
  Center,
  Right,
  BottomLeft,
  Bottom,
  BottomRight
};
enum class TextOverflow : uint8_t { Show, Ellipsis, Truncate };

// In scenes by name: "TopLeft", "Ellipsis".
void ReadField(const Json& json, TextAlign& value);
void ReadField(const Json& json, TextOverflow& value);

struct TextStyle {
  float size = 24;
  float smallest = 0, largest = 0;  // with both set, the largest size that fits the box is taken
  bool bold = false, italic = false;
  bool title = false;  // in the lettering of the logo, which has no bold
  bool wrap = true;
  bool tags = true;  // <b>, <i>, <color=#RRGGBB>, <#RRGGBB>, <size=80%>, <link=id>
  TextAlign align = TextAlign::TopLeft;
  TextOverflow overflow = TextOverflow::Show;
  int visibleLines = 0;   // 0 = all
  float lineSpacing = 0;  // added between lines, as a fraction of the size
  struct Margins {
    float left = 0, top = 0, right = 0, bottom = 0;
    void Fields(FieldVisitor& field);
    bool operator==(const Margins&) const = default;
  } margins;
  bool operator==(const TextStyle&) const = default;
};

// A text set in a box, in the units of whoever draws it (pixels of a canvas, world units). It is
// laid out anew only after a real change and is drawn from glyphs made for the very size on the
// screen, so it is crisp at any scale. Positions have the box's lower left corner at (0, 0), y up.
// A box of size (0, 0) without wrapping aligns the text around that point.
class TextLayout {
 public:
  // Each does nothing when the value is equal.
  void SetText(std::string_view text);
  void SetStyle(const TextStyle& style);
  void SetBox(Vec2 size);

  // Text, box and style, for the component that owns this.
  void Fields(FieldVisitor& field);

  const std::string& Text() const { return text; }
  const TextStyle& Style() const { return style; }
  Vec2 Box() const { return box; }

  // What was measured; nothing in headless worlds. Widths end with the visible characters, heights
  // with the lines.
  Rect TextBounds() const { return Ready().bounds; }
  float Ascender() const { return Ready().ascender; }    // top of the first line
  float Descender() const { return Ready().descender; }  // bottom of the first line
  float FittedSize() const { return Ready().fittedSize; }
  // The size the text would like to have, margins included, in a box this wide (0 = any width).
  Vec2 PreferredSize(float width = 0) const;

  struct Glyph {
    char32_t character;
    uint32_t source;  // index of its first byte in the text, tags counted
    float x, width;   // left edge and advance
    float size;
    uint16_t line;
    int16_t link;  // index in Links(), or -1
    Font font;
    bool italic;
    std::optional<Pixel> color;  // set by a tag
  };
  struct Line {
    float baseline, top, bottom;
    uint32_t begin, end;  // glyphs; what was cut off belongs to no line
  };
  std::span<const Glyph> Glyphs() const { return Ready().glyphs; }
  std::span<const Line> Lines() const { return Ready().lines; }
  std::span<const std::string> Links() const { return Ready().links; }
  // The glyph under a point, or -1.
  int GlyphAt(Vec2 point) const;

  struct Outline {
    float width = 0;  // in units
    Color color{0, 0, 0, 1};
    bool operator==(const Outline&) const = default;
  };
  // `place` leads from the box to screen pixels. Colours and outline may change freely between
  // calls.
  void Draw(Painter& painter, const Affine& place, const Color& color,
            const Outline& outline = {0, {0, 0, 0, 1}}) const;

 private:
  struct Result {
    std::vector<Glyph> glyphs;
    std::vector<Line> lines;
    std::vector<std::string> links;
    Rect bounds;
    Vec2 size;
    float ascender = 0, descender = 0, fittedSize = 0;
    bool fits = true, lacksLines = false;  // lines that were cut off
  };
  // A glyph's picture, placed in whole pixels from the text's origin.
  struct Stamp {
    float x, y, width, height;
    Rect part;
    std::optional<Pixel> color;
  };
  const Result& Ready() const;
  void Set(Result& result, float size, Vec2 room) const;
  void ReadGlyphs(Result& result, float size) const;
  void BreakLines(Result& result, Vec2 room) const;
  void StackLines(Result& result, Vec2 room) const;
  void ShortenLines(Result& result, Vec2 room) const;
  void Align(Result& result, Vec2 room) const;
  void MakeStamps(float scale, float outline) const;

  std::string text;
  TextStyle style;
  Vec2 box;
  mutable bool changed = true;
  mutable Result result;
  struct Preferred {
    float width;
    Vec2 size;
  };
  mutable std::optional<Preferred> preferred;  // lists ask for the same again and again
  mutable std::vector<Stamp> outlines, stamps;
  mutable float stampScale = 0, stampOutline = 0;
  mutable uint32_t stampAtlas = 0;
};
