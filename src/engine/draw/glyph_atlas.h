#pragma once
#include <cstdint>
#include <memory>
#include <unordered_map>

#include "engine/draw/shapes.h"
#include "engine/draw/sprite.h"
#include "engine/draw/texture.h"

enum class Font : uint8_t { Regular, Bold, Title };

// The pictures of all characters in use, side by side in one texture, each made for the size at
// which it is seen. FreeType draws them itself because they may begin at a quarter of a pixel:
// small text then keeps even gaps.
class GlyphAtlas {
 public:
  static GlyphAtlas& Get();  // one for the program; only the drawing thread may use it

  // All as fractions of the text's size.
  float Advance(char32_t character, Font font);
  float Kerning(char32_t left, char32_t right, Font font);
  float Ascender() const { return ascender; }
  float Descender() const { return descender; }  // below 0
  float LineHeight() const { return lineHeight; }

  struct Look {
    char32_t character;
    float size;         // pixels
    float outline = 0;  // pixels
    Font font = Font::Regular;
    bool italic = false;
  };
  struct Picture {
    int16_t left, bottom, width, height;  // pixels, from the pen
    Rect part;                            // of the texture
  };
  // `shift` is the pen's fraction of a pixel, 0..1.
  const Picture& Draw(const Look& look, float shift);

  Texture& Sheet() const { return *sheet; }
  // A plain square of the same texture, one unit wide. What is made of it joins the text that is
  // drawn before and after it.
  const Sprite& White() const { return white; }
  // Grows whenever the sheet was full and began anew: older pictures are gone then.
  uint32_t Generation() const { return generation; }

 private:
  GlyphAtlas();
  struct Face;
  Picture Make(const Look& look, float shift);
  void BeginSheet();

  std::shared_ptr<Face> faces[3];  // by font
  float ascender = 0.93f, descender = -0.24f, lineHeight = 1.17f;
  std::shared_ptr<Texture> sheet;
  Sprite white;
  std::unordered_map<uint64_t, Picture> pictures;
  std::unordered_map<uint32_t, float> advances;
  int penX = 0, penY = 0, rowHeight = 0;
  uint32_t generation = 1;
};
