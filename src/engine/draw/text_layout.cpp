/*
 * Turns a text with tags into placed glyphs and draws them. Changes only mark the layout; Ready
 * then runs Set, whose steps read glyphs, break, stack, shorten and align lines, each building on
 * what the one before wrote. If a largest size is given, Ready repeats this to find a size that
 * fits. Draw makes stamps from the result, pictures in the glyph atlas with their places in
 * pixels, and keeps them until the layout, scale, border or atlas changes. Up to the stamps,
 * everything is measured in units of the box, with y going up.
 */
#include "engine/draw/text_layout.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <stdexcept>

#include "engine/draw/glyph_atlas.h"
#include "engine/draw/painter.h"
#include "engine/fields.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"

namespace {

constexpr char32_t kEllipsis = U'…';
constexpr float kLargestStamp = 160;  // pixels; larger text is stretched from it

constexpr float kTolerance = 1.0001f;  // a box as wide as its text holds it

bool IsSpace(char32_t c) { return c == ' ' || c == '\t' || c == '\n'; }

std::optional<Pixel> ParseColor(std::string_view text) {
  static constexpr std::pair<std::string_view, Pixel> names[] = {
      {"white", {255, 255, 255}}, {"black", {0, 0, 0}},        {"red", {255, 0, 0}},
      {"green", {0, 128, 0}},     {"blue", {0, 0, 255}},       {"yellow", {255, 235, 4}},
      {"orange", {255, 128, 0}},  {"purple", {160, 32, 240}},  {"grey", {128, 128, 128}},
      {"gray", {128, 128, 128}},  {"cyan", {0, 255, 255}},     {"magenta", {255, 0, 255}},
      {"lime", {0, 255, 0}},      {"silver", {192, 192, 192}}, {"lightblue", {173, 216, 230}}};
  for (auto& [name, color] : names)
    if (EqualsIgnoreCase(text, name)) return color;
  return ParseHexColor(text);
}

// Follows the tags of a text: what the next character looks like.
class TagReader {
 public:
  // Keeps references to the style and the links, so both must outlive the reader.
  TagReader(const TextStyle& style, float size, std::vector<std::string>& links)
      : baseSize(size), sizes{size}, links(links), style(style) {}

  float Size() const { return sizes.back(); }
  Font GetFont() const {
    return style.title ? Font::Title : style.bold || bold > 0 ? Font::Bold : Font::Regular;
  }
  bool Italic() const { return style.italic || italic > 0; }
  std::optional<Pixel> Color() const {
    return colors.empty() ? std::nullopt : std::optional(colors.back());
  }
  int16_t Link() const { return link; }

  // Takes a tag off the beginning of `rest`; what is no tag stays and is drawn.
  bool Take(std::string_view& rest) {
    if (rest[0] != '<') return false;
    // A tag must end within 128 bytes, so a lone bracket does not search through a long text.
    size_t end = rest.substr(0, 128).find('>');
    if (end == rest.npos) return false;
    if (!Apply(rest.substr(1, end - 1))) return false;
    rest.remove_prefix(end + 1);
    return true;
  }

 private:
  bool Apply(std::string_view tag) {
    // True even when nothing is open: a closing tag too many is swallowed, not drawn.
    auto close = [](auto& stack, size_t least) {
      if (stack.size() > least) stack.pop_back();
      return true;
    };
    // Counted, not switched: after two opening tags it takes two closing ones to end the bold
    // text.
    if (tag == "b") return ++bold;
    if (tag == "i") return ++italic;
    // The comma makes the result true although the count may drop to 0; otherwise the tag would be
    // drawn as text.
    if (tag == "/b") return bold = std::max(bold - 1, 0), true;
    if (tag == "/i") return italic = std::max(italic - 1, 0), true;
    if (tag == "/color") return close(colors, 0);
    // The base size stays at the bottom, since Size() reads the last entry without a check.
    if (tag == "/size") return close(sizes, 1);
    // Links do not nest: one closing tag ends the link, whatever was opened before.
    if (tag == "/link") return link = -1, true;
    if (tag.starts_with('#')) return OpenColor(tag);
    size_t sign = tag.find('=');
    if (sign == tag.npos) return false;
    std::string_view name = tag.substr(0, sign), value = tag.substr(sign + 1);
    if (value.size() >= 2 && value.front() == '"' && value.back() == '"')
      value = value.substr(1, value.size() - 2);
    if (name == "color") return OpenColor(value);
    if (name == "size") return OpenSize(value);
    if (name != "link") return false;
    // A link's number is its index in `links`, so it is taken before the address is added; -1
    // means no link.
    link = int16_t(links.size());
    links.emplace_back(value);
    return true;
  }
  bool OpenColor(std::string_view value) {
    auto color = ParseColor(value);
    if (color) colors.push_back(*color);
    return bool(color);
  }
  bool OpenSize(std::string_view value) {
    float number = 0;
    auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), number);
    // What from_chars leaves unread is the unit: "150%" gives 150 and "%".
    std::string_view unit = value.substr(size_t(end - value.data()));
    // Written as a negation so that "nan" is refused as well.
    if (error != std::errc() || !(number > 0) || (!unit.empty() && unit != "%")) return false;
    // Per cent refer to the base size, not to the enclosing tag: with base 20, "150%" is 30 even
    // inside a larger size.
    sizes.push_back(unit.empty() ? number : baseSize * number / 100);
    return true;
  }

  float baseSize;
  std::vector<float> sizes;
  std::vector<Pixel> colors;
  std::vector<std::string>& links;
  const TextStyle& style;
  int bold = 0, italic = 0;
  int16_t link = -1;
};

}  // namespace

// The index of the name becomes the value, so the names must stand in the order of the
// enumerators. An unknown name throws.
template <class T, size_t N>
static void ReadName(const Json& json, T& value, const std::string_view (&names)[N]) {
  std::string name = json.AsText();
  auto found = std::find(std::begin(names), std::end(names), name);
  if (found == std::end(names)) throw std::runtime_error("unknown name " + name);
  value = T(found - std::begin(names));
}

// Align also relies on this order: three columns to a row, rows from top to bottom.
void ReadField(const Json& json, TextAlign& value) {
  ReadName(json, value,
           {"TopLeft", "Top", "TopRight", "Left", "Center", "Right", "BottomLeft", "Bottom",
            "BottomRight"});
}

void ReadField(const Json& json, TextOverflow& value) {
  ReadName(json, value, {"Show", "Ellipsis", "Truncate"});
}

void TextStyle::Margins::Fields(FieldVisitor& field) {
  field("left", left);
  field("top", top);
  field("right", right);
  field("bottom", bottom);
}

void TextLayout::Fields(FieldVisitor& field) {
  // The visitor gets the fields by reference and may write to them, so the layout counts as
  // changed after each visit.
  changed = true;
  preferred.reset();
  field("text", text);
  field("box", box);
  field("size", style.size);
  field("smallest", style.smallest);
  field("largest", style.largest);
  field("bold", style.bold);
  field("italic", style.italic);
  field("title", style.title);
  field("wrap", style.wrap);
  field("tags", style.tags);
  field("align", style.align);
  field("overflow", style.overflow);
  field("visibleLines", style.visibleLines);
  field("lineSpacing", style.lineSpacing);
  field("margins", style.margins);
}

void TextLayout::SetText(std::string_view next) {
  // The same text again keeps the result and its stamps, so callers may set it every frame.
  if (text == next) return;
  text = next;
  changed = true;
  preferred.reset();
}

void TextLayout::SetStyle(const TextStyle& next) {
  if (style == next) return;
  style = next;
  changed = true;
  preferred.reset();
}

// The preferred size does not depend on the box and stays valid.
void TextLayout::SetBox(Vec2 next) {
  if (box == next) return;
  box = next;
  changed = true;
}

const TextLayout::Result& TextLayout::Ready() const {
  if (!changed) return result;
  changed = false;
  // No drawable scale equals 0, so the next Draw makes its stamps anew.
  stampScale = 0;
  const auto& margins = style.margins;
  Vec2 room{box.x - margins.left - margins.right, box.y - margins.top - margins.bottom};
  if (style.largest <= 0) {
    Set(result, style.size, room);
    return result;
  }
  // The largest size that fits, found by halving.
  float low = std::min(style.smallest, style.largest), high = style.largest;
  // The largest size is tried first, so text that fits needs a single pass.
  Set(result, high, room);
  if (result.fits) return result;
  // Ends when the gap is at most a hundredth of the largest size: from 10 to 40 that takes seven
  // halvings, down to about 0.23.
  while (high - low > style.largest / 100) {
    float middle = (low + high) / 2;
    Set(result, middle, room);
    (result.fits ? low : high) = middle;
  }
  // The last try may have been a size that was too large, so the result is made again. If nothing
  // fitted, this is the lower end, and the text overflows.
  Set(result, low, room);
  return result;
}

// Remembers the answer for one width only; asking for two widths in turn measures each time. The
// margins are part of both the width asked for and the size returned.
Vec2 TextLayout::PreferredSize(float width) const {
  if (preferred && preferred->width == width) return preferred->size;
  const auto& margins = style.margins;
  Vec2 around{margins.left + margins.right, margins.top + margins.bottom};
  Result measured;
  // A room of 0 means no limit: the height is left open here, and without a width the lines do not
  // wrap.
  Set(measured, style.largest > 0 ? style.largest : style.size,
      {width > 0 ? std::max(width - around.x, 0.f) : 0, 0});
  preferred = {width, measured.size + around};
  return preferred->size;
}

void TextLayout::Set(Result& out, float size, Vec2 room) const {
  out = {};
  out.fittedSize = size;
  World* world = World::CurrentOrNone();
  // A headless world gets the size but no glyphs or lines.
  if (world && world->headless) return;
  ReadGlyphs(out, size);
  BreakLines(out, room);
  StackLines(out, room);
  ShortenLines(out, room);
  Align(out, room);
}

void TextLayout::ReadGlyphs(Result& out, float size) const {
  GlyphAtlas& atlas = GlyphAtlas::Get();
  TagReader tags(style, size, out.links);
  bool isWritten = false;  // by a player, whose tags don't count
  for (std::string_view rest = text; !rest.empty();) {
    if (style.tags && !isWritten && tags.Take(rest)) continue;
    // The byte offset in the text, tags included, so a glyph can be traced back to its source.
    auto source = uint32_t(text.size() - rest.size());
    char32_t character;
    // Escaped brackets are decoded only after Take has looked, so they cannot begin a tag.
    if (style.tags && !isWritten && (rest.starts_with("&lt;") || rest.starts_with("&gt;"))) {
      character = rest[1] == 'l' ? '<' : '>';
      rest.remove_prefix(4);
    } else {
      character = TakeCharacter(rest);
    }
    // Line ends written as \r\n thus count as one break.
    if (character == '\r') continue;
    if (character == U'\u2068' || character == U'\u2069') {  // the marks of AsWritten
      isWritten = character == U'\u2068';
      continue;
    }
    Glyph glyph{character,      source,        0,           0, tags.Size(), 0, tags.Link(),
                tags.GetFont(), tags.Italic(), tags.Color()};
    if (character == '\t')
      glyph.width = 4 * atlas.Advance(' ', glyph.font) * glyph.size;
    else if (character != '\n')
      glyph.width = atlas.Advance(character, glyph.font) * glyph.size;
    // Kerning goes into the width of the glyph before, because BreakLines adds up widths to find
    // positions. Across a change of font there is none.
    if (!out.glyphs.empty() && out.glyphs.back().font == glyph.font)
      out.glyphs.back().width +=
          atlas.Kerning(out.glyphs.back().character, character, glyph.font) * glyph.size;
    out.glyphs.push_back(glyph);
  }
}

void TextLayout::BreakLines(Result& out, Vec2 room) const {
  bool wraps = style.wrap && room.x > 0;
  float limit = room.x * kTolerance, x = 0;
  uint32_t begin = 0, wordBegin = 0, count = uint32_t(out.glyphs.size());
  auto endLine = [&](uint32_t end) {
    out.lines.push_back({0, 0, 0, begin, end});
    begin = wordBegin = end;
    x = 0;
  };
  for (uint32_t i = 0; i < count; ++i) {
    Glyph& glyph = out.glyphs[i];
    // Blanks may hang over the edge, as they are not seen. Each line takes at least one glyph,
    // however narrow the box, or the loop would not advance.
    if (wraps && !IsSpace(glyph.character) && x + glyph.width > limit && i > begin) {
      if (wordBegin == begin) {  // a word longer than a line
        // Breaking inside a word counts as not fitting, so the search in Ready goes on to a
        // smaller size.
        out.fits = false;
        wordBegin = i;
      }
      i = wordBegin;
      // Goes back to the start of the word, which the loop then places again at x = 0. With a room
      // of 10 and glyphs 2 wide, "abc defg" overflows at "e"; the line ends after the blank and
      // "d" is read again.
      endLine(i--);
      continue;
    }
    glyph.x = x;
    x += glyph.width;
    if (glyph.character == '\n')
      endLine(i + 1);
    else if (IsSpace(glyph.character))
      wordBegin = i + 1;
  }
  // Closes the last line even if it is empty, so there is at least one line, which Align relies
  // on.
  endLine(count);
}

// Gives each line its height and drops those that the box has no room for.
void TextLayout::StackLines(Result& out, Vec2 room) const {
  GlyphAtlas& atlas = GlyphAtlas::Get();
  float y = 0;
  for (size_t i = 0; i < out.lines.size(); ++i) {
    Line& line = out.lines[i];
    // An empty line has no glyph to take its height from. Other lines are as high as their largest
    // glyph.
    float size = line.begin == line.end ? out.fittedSize : 0;
    for (uint32_t k = line.begin; k < line.end; ++k) size = std::max(size, out.glyphs[k].size);
    // With the ascender and descender of the two lines this puts baselines of equal size one line
    // height apart: at size 20 and a line height of 1.5 that is 30, plus the spacing.
    if (i)
      y -= (atlas.LineHeight() - atlas.Ascender() + atlas.Descender()) * size +
           style.lineSpacing * out.fittedSize;
    line.top = y;
    line.baseline = y - atlas.Ascender() * size;
    line.bottom = y = line.baseline + atlas.Descender() * size;
    // y starts at 0 and goes down, so -y is the height used so far.
    bool tooLow = room.y > 0 && -y > room.y * kTolerance;
    if (tooLow) out.fits = false;
    // The first line is kept even if it is too high, since the later steps need one. Cutting the
    // list also ends the loop.
    if ((style.visibleLines > 0 && int(i) == style.visibleLines) ||
        (tooLow && i && style.overflow != TextOverflow::Show)) {
      out.lines.resize(i);
      out.lacksLines = true;
    }
  }
}

// The glyphs of a line without the blanks at its end.
static uint32_t VisibleEnd(std::span<const TextLayout::Glyph> glyphs,
                           const TextLayout::Line& line) {
  uint32_t end = line.end;
  while (end > line.begin && IsSpace(glyphs[end - 1].character)) --end;
  return end;
}

// The right edge of the last visible glyph. It equals the width only while the line starts at 0,
// so Align must measure a line before shifting it.
static float VisibleWidth(std::span<const TextLayout::Glyph> glyphs, const TextLayout::Line& line) {
  uint32_t end = VisibleEnd(glyphs, line);
  return end > line.begin ? glyphs[end - 1].x + glyphs[end - 1].width : 0;
}

void TextLayout::ShortenLines(Result& out, Vec2 room) const {
  const bool dots = style.overflow == TextOverflow::Ellipsis;
  for (Line& line : out.lines) {
    bool tooWide = room.x > 0 && VisibleWidth(out.glyphs, line) > room.x * kTolerance;
    if (tooWide) out.fits = false;
    // The last line kept gets its ellipsis even when it is narrow enough, because text is missing
    // after it.
    bool lastBeforeCut = out.lacksLines && &line == &out.lines.back();
    if (!(tooWide && style.overflow != TextOverflow::Show) && !(lastBeforeCut && dots)) continue;
    line.end = VisibleEnd(out.glyphs, line);
    if (line.end == line.begin) continue;
    Glyph mark = out.glyphs[line.end - 1];
    mark.character = kEllipsis;
    // When truncating, the mark has no width and is never added; the loop below then only cuts the
    // line to the room.
    mark.width = dots ? GlyphAtlas::Get().Advance(kEllipsis, mark.font) * mark.size : 0;
    while (room.x > 0 && line.end > line.begin &&
           VisibleWidth(out.glyphs, line) + mark.width > room.x * kTolerance)
      --line.end;
    if (!dots) continue;
    // Blanks laid bare by the cut go too, so the ellipsis follows a visible glyph directly.
    line.end = VisibleEnd(out.glyphs, line);
    mark.x = VisibleWidth(out.glyphs, line);
    mark.source = out.glyphs[line.end].source;  // takes the place of what was cut off
    // This slot is free: a line that was too wide has lost a glyph, and behind the last line kept
    // come only its blanks or glyphs of dropped lines.
    out.glyphs[line.end++] = mark;
  }
}

void TextLayout::Align(Result& out, Vec2 room) const {
  for (const Line& line : out.lines)
    out.size.x = std::max(out.size.x, VisibleWidth(out.glyphs, line));
  // The lines still hang down from 0 here, so the lowest edge gives the height.
  if (!out.glyphs.empty()) out.size.y = -out.lines.back().bottom;
  // The remainder is the column, the quotient the row: "Right" has index 5, which gives across 1
  // and down 0.5.
  float across = float(int(style.align) % 3) / 2, down = float(int(style.align) / 3) / 2;
  // Counted from the box's lower edge: with a room of 100, a text 40 high and down 0.5, the top
  // lies 70 above the bottom margin.
  float top = style.margins.bottom + room.y - (room.y - out.size.y) * down;
  float left = style.margins.left + (room.x - out.size.x) * across;
  out.bounds = {left, top - out.size.y, out.size.x, out.size.y};
  for (Line& line : out.lines) {
    line.top += top;
    line.baseline += top;
    line.bottom += top;
    // Each line is aligned by its own width, while the bounds above use the widest.
    float shift = style.margins.left + (room.x - VisibleWidth(out.glyphs, line)) * across;
    for (uint32_t i = line.begin; i < line.end; ++i) out.glyphs[i].x += shift;
  }
  out.ascender = out.lines[0].top;
  out.descender = out.lines[0].bottom;
}

int TextLayout::GlyphAt(Vec2 point) const {
  for (const Line& line : Lines()) {
    if (point.y > line.top || point.y < line.bottom) continue;
    for (uint32_t i = line.begin; i < line.end; ++i) {
      const Glyph& glyph = result.glyphs[i];
      // The right edge belongs to the next glyph, so neighbours do not both claim a point. The
      // index counts through all glyphs, not within the line.
      if (point.x >= glyph.x && point.x < glyph.x + glyph.width) return int(i);
    }
  }
  return -1;
}

// Keeps six binary digits: nearly equal sizes share their glyphs.
static float RoundSize(float pixels) {
  int exponent;
  // The step grows with the size: 18.3 has exponent 5 and step 0.5 and becomes 18.5, while 37.3
  // has step 1 and becomes 37.
  std::frexp(pixels, &exponent);
  float step = std::ldexp(1.f, exponent - 6);
  return std::round(pixels / step) * step;
}

void TextLayout::MakeStamps(float scale, float outline) const {
  GlyphAtlas& atlas = GlyphAtlas::Get();
  auto add = [&](std::vector<Stamp>& to, const Glyph& glyph, float baseline, float border) {
    // Text at 400 pixels is drawn at 160 and stretched by 2.5; the border is divided likewise so
    // that it comes out at its full width.
    float size = glyph.size * scale, stretch = std::max(size / kLargestStamp, 1.f);
    // Splits the pen into a whole pixel and a fraction for the atlas. 7.3 becomes 7 and 0.3; 7.9
    // is close enough to count as 8 and 0. With 0.125 added, the fraction handed on stays between
    // 0.125 and 1.
    float pen = glyph.x * scale, whole = std::floor(pen + 0.125f);
    auto& picture = atlas.Draw(
        {glyph.character, RoundSize(size / stretch), border / stretch, glyph.font, glyph.italic},
        std::max(pen - whole, 0.f) + 0.125f);
    if (picture.width == 0) return;
    // The baseline is rounded before the glyph's own offset is added, so all glyphs of a line
    // stand on the same row of pixels.
    to.push_back({whole + picture.left * stretch,
                  std::round(baseline * scale) + picture.bottom * stretch, picture.width * stretch,
                  picture.height * stretch, picture.part, glyph.color});
  };
  do {  // once more if the sheet was full halfway
    // Noted before the first glyph is drawn: if it differs at the end, earlier stamps refer to a
    // sheet that has been replaced.
    stampAtlas = atlas.Generation();
    stamps.clear();
    outlines.clear();
    for (const Line& line : result.lines) {
      for (uint32_t i = line.begin; i < line.end; ++i) {
        if (IsSpace(result.glyphs[i].character)) continue;
        if (outline > 0) add(outlines, result.glyphs[i], line.baseline, outline);
        add(stamps, result.glyphs[i], line.baseline, 0);
      }
    }
  } while (stampAtlas != atlas.Generation());
  stampScale = scale;
  stampOutline = outline;
}

void TextLayout::Draw(Painter& painter, const Affine& place, const Color& color,
                      const Outline& outline) const {
  // The length of the placed y axis tells how many pixels one unit takes, also when the text is
  // turned.
  float scale = place.y.Length();
  if (text.empty() || !(scale > 0) || color.a <= 0) return;
  Ready();
  GlyphAtlas& atlas = GlyphAtlas::Get();
  // Rounded up to quarter pixels, so a thin outline does not vanish: width 0.6 at scale 1.3 is
  // 0.78 and becomes 1.
  float border = std::ceil(outline.width * scale * 4) / 4;
  if (stampScale != scale || stampOutline != border || stampAtlas != atlas.Generation()) {
    uint32_t before = atlas.Generation();
    MakeStamps(scale, border);
    if (before != atlas.Generation()) painter.Flush();  // what waits there needs the old sheet
  }
  // The stamps are already in pixels, so the scale is taken out of the axes and only the rest,
  // such as a turn, remains.
  Affine toPixels{place.x / scale, place.y / scale, place.origin};
  // A whole origin keeps the stamps on the pixels they were made for. Turned text has no such grid
  // to keep.
  if (place.IsUpright()) toPixels.origin = {std::round(place.origin.x), std::round(place.origin.y)};
  auto draw = [&](const std::vector<Stamp>& from, const Color& plain, bool tagged) {
    for (const Stamp& stamp : from) {
      Pixel pixel = plain;
      if (tagged && stamp.color) {
        pixel = *stamp.color;
        // A tag's colour replaces the text's but still fades with it: alpha 200 at opacity 0.5
        // becomes 100. The limit of 1 keeps the byte from overflowing.
        pixel.a = uint8_t(pixel.a * std::min(color.a, 1.f) + 0.5f);
      }
      painter.Stretch(atlas.Sheet(), stamp.part, {stamp.x, stamp.y, stamp.width, stamp.height},
                      toPixels, pixel);
    }
  };
  // All outlines come before the first letter, or the outline of one glyph would cover its
  // neighbour. They ignore colour tags but fade with the text.
  draw(outlines, outline.color * Color{1, 1, 1, color.a}, false);
  draw(stamps, color, true);
}
