/*
 * Renders characters with FreeType and packs them in rows into one texture of fixed size. Draw
 * looks a picture up by its look and calls Make on a miss, which rasterises it, finds room at the
 * pen and copies the pixels. When the sheet is full, every picture is dropped and the generation
 * grows, so whoever keeps a picture must compare Generation() before using it again. Advance and
 * Kerning read unscaled font units and do not touch the sheet.
 */
#include "engine/draw/glyph_atlas.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_STROKER_H

#include <algorithm>
#include <vector>

#include "engine/resources.h"

namespace {

constexpr int kSheetWidth = 2048, kSheetHeight = 1024, kGap = 1;
constexpr int kWhite = 4;  // size of the plain square
constexpr float kSlant = 0.2f;

FT_Library Library() {
  static FT_Library library = [] {
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    return made;
  }();
  return library;
}

}  // namespace

// Owns one FreeType face. It stays null when the font cannot be opened, so each use has to check
// it.
struct GlyphAtlas::Face {
  explicit Face(const char* name) {
    std::string file = FindResource(ResourceKind::Font, name);
    if (FT_New_Face(Library(), file.c_str(), 0, &face) != 0) face = nullptr;
  }
  ~Face() {
    if (face) FT_Done_Face(face);
  }
  FT_Face face = nullptr;
};

GlyphAtlas& GlyphAtlas::Get() {
  static GlyphAtlas atlas;
  return atlas;
}

GlyphAtlas::GlyphAtlas()
    : faces{std::make_shared<Face>("fontkryesor"), std::make_shared<Face>("fontkryesor-bold"),
            std::make_shared<Face>("fontkryesor-title")},
      sheet(Texture::Create(kSheetWidth, kSheetHeight)) {
  // The order matters: a missing bold becomes the regular face, then a missing title takes
  // whatever bold now is. Slots may thus share a face, which is freed with the last of them.
  for (int i : {1, 2})
    if (!faces[i]->face) faces[i] = faces[i - 1];
  sheet->KeepFullSizeOnly();
  BeginSheet();
  SpriteData square;
  square.texture = sheet;
  square.pixels = {1, 1, kWhite - 2, kWhite - 2};  // smooth drawing takes from the rim
  square.pixelsPerUnit = kWhite - 2;
  white = Sprite(std::move(square));
  if (FT_Face face = faces[0]->face) {
    float em = face->units_per_EM;
    ascender = face->ascender / em;
    descender = face->descender / em;
    lineHeight = face->height / em;
  }
}

// The plain square returns to the same corner each time, so White() stays valid when the sheet
// begins anew.
void GlyphAtlas::BeginSheet() {
  std::ranges::fill(sheet->EditPixels(), Pixel(255, 255, 255, 0));
  const std::vector<Pixel> square(kWhite * kWhite);
  sheet->Write(0, 0, kWhite, kWhite, square.data());
  penX = kWhite + kGap;
  penY = 0;
  rowHeight = kWhite;
}

float GlyphAtlas::Advance(char32_t character, Font font) {
  // Four keys per character, one for each font: a bold 'A' is 65 * 4 + 1 = 261. The entry starts
  // at 0, so a character that fails to load keeps 0 and is not tried again.
  auto [found, isNew] = advances.try_emplace(uint32_t(character) * 4 + uint32_t(font), 0.f);
  if (isNew) {
    FT_Face face = faces[int(font)]->face;
    if (face && FT_Load_Char(face, character, FT_LOAD_NO_SCALE) == 0)
      found->second = float(face->glyph->metrics.horiAdvance) / face->units_per_EM;
  }
  return found->second;
}

float GlyphAtlas::Kerning(char32_t left, char32_t right, Font font) {
  FT_Face face = faces[int(font)]->face;
  if (!face || !FT_HAS_KERNING(face)) return 0;
  FT_Vector gap{};
  FT_Get_Kerning(face, FT_Get_Char_Index(face, left), FT_Get_Char_Index(face, right),
                 FT_KERNING_UNSCALED, &gap);
  return float(gap.x) / face->units_per_EM;
}

const GlyphAtlas::Picture& GlyphAtlas::Draw(const Look& look, float shift) {
  // Large text does not show a quarter of a pixel.
  int quarter = look.size < 28 ? int(shift * 4) & 3 : 0;
  // Bits 0-20 hold the character, 21-35 the size in eighths, 36-47 the outline in quarters, then
  // quarter, font and italic. Fields stay apart only for sizes below 4096 and outlines below 1024
  // pixels. Sizes 12 and 12.1 both give 96 and share one picture.
  uint64_t key = uint64_t(look.character) | uint64_t(look.size * 8) << 21 |
                 uint64_t(look.outline * 4) << 36 | uint64_t(quarter) << 48 |
                 uint64_t(look.font) << 50 | uint64_t(look.italic) << 52;
  if (auto found = pictures.find(key); found != pictures.end()) return found->second;
  // Make may clear the map, so the entry is added only afterwards. Blank pictures are kept too.
  Picture picture = Make(look, quarter / 4.f);
  return pictures[key] = picture;
}

GlyphAtlas::Picture GlyphAtlas::Make(const Look& look, float shift) {
  Picture picture{};
  FT_Face face = faces[int(look.font)]->face;
  if (!face) return picture;
  // FreeType counts in 64ths of a point, and at 72 dpi a point is a pixel.
  FT_Set_Char_Size(face, 0, FT_F26Dot6(look.size * 64), 72, 72);
  FT_Glyph glyph;
  // Without embedded bitmaps the glyph stays an outline, which the cast, the slant and the stroker
  // below rely on.
  if (FT_Load_Char(face, look.character, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) != 0 ||
      FT_Get_Glyph(face->glyph, &glyph) != 0)
    return picture;
  if (look.font == Font::Title)  // made for paper, thin on a screen
    FT_Outline_Embolden(&reinterpret_cast<FT_OutlineGlyph>(glyph)->outline,
                        FT_Pos(look.size * 64 * 0.03f));
  if (look.italic) {
    FT_Matrix slant{0x10000, FT_Fixed(kSlant * 0x10000), 0, 0x10000};
    FT_Glyph_Transform(glyph, &slant, nullptr);
  }
  if (look.outline > 0) {
    FT_Stroker stroker;
    FT_Stroker_New(Library(), &stroker);
    FT_Stroker_Set(stroker, FT_Fixed(look.outline * 64), FT_STROKER_LINECAP_ROUND,
                   FT_STROKER_LINEJOIN_ROUND, 0);
    // Takes the outer border only, which fills to the character grown by the outline on all sides.
    // The old glyph is destroyed and replaced.
    FT_Glyph_StrokeBorder(&glyph, stroker, false, true);
    FT_Stroker_Done(stroker);
  }
  FT_Vector start{FT_Pos(shift * 64), 0};
  if (FT_Glyph_To_Bitmap(&glyph, FT_RENDER_MODE_NORMAL, &start, true) == 0) {
    auto* drawn = reinterpret_cast<FT_BitmapGlyph>(glyph);
    int width = int(drawn->bitmap.width), height = int(drawn->bitmap.rows);
    // A space has no pixels and keeps the all-zero picture.
    if (width > 0 && height > 0 && width < kSheetWidth && height < kSheetHeight) {
      if (penX + width + kGap > kSheetWidth) {
        penX = 0;
        penY += rowHeight + kGap;
        rowHeight = 0;
      }
      // Checked after the row break, which may have moved the pen below the edge. The old pictures
      // go first because their places will be overwritten.
      if (penY + height + kGap > kSheetHeight) {
        pictures.clear();
        ++generation;
        BeginSheet();
      }
      std::vector<Pixel> rows(size_t(width) * height);
      for (int y = 0; y < height; ++y) {
        // FreeType's rows run from the top, the sheet's from the bottom, so y = 0 reads the last
        // row.
        const uint8_t* from = drawn->bitmap.buffer + (height - 1 - y) * drawn->bitmap.pitch;
        for (int x = 0; x < width; ++x) rows[size_t(y) * width + x] = {255, 255, 255, from[x]};
      }
      sheet->Write(penX, penY, width, height, rows.data());
      // The bottom is relative to the baseline: a top of 10 and a height of 12 give -2.
      picture = {int16_t(drawn->left),
                 int16_t(drawn->top - height),
                 int16_t(width),
                 int16_t(height),
                 {float(penX) / kSheetWidth, float(penY) / kSheetHeight, float(width) / kSheetWidth,
                  float(height) / kSheetHeight}};
      penX += width + kGap;
      rowHeight = std::max(rowHeight, height);
    }
  }
  FT_Done_Glyph(glyph);
  return picture;
}
