#pragma once
#include <span>
#include <vector>

#include "engine/draw/shapes.h"
#include "engine/draw/sprite.h"

struct SDL_Texture;
class Screen;

struct Vertex {
  Vec2 at;  // screen pixels
  Pixel color;
  Vec2 uv;  // fraction of the texture; (0, 0) is its lower left corner
};

// Draws triangles on a screen, in the order of the calls. What follows each other with the same
// texture and clip goes out in one piece, so draw like beside like. Every Affine here leads to
// screen pixels; colours multiply the texture's.
class Painter {
 public:
  explicit Painter(Screen& screen) : screen(screen) {}

  void Begin();  // a frame
  void End();

  Screen& GetScreen() const { return screen; }

  // The sprite around its pivot, in world units.
  void Draw(const Sprite& sprite, const Affine& place, const Color& color);

  // For flat interfaces: a box with crisp edges, because upright boxes end on whole pixels.
  void Fill(const Rect& box, const Affine& place, const Color& color);
  void Stretch(const Sprite& sprite, const Rect& box, const Affine& place, const Color& color);
  void Stretch(Texture& texture, const Rect& part, const Rect& box, const Affine& place,
               Pixel color);  // the part is a fraction of the texture
  // The border keeps its size: one sprite pixel becomes `scale` units of the box.
  void Slice(const Sprite& sprite, const Rect& box, const Affine& place, const Color& color,
             float scale = 1);

  // No texture = plain colours. Three indices are a triangle.
  void Triangles(Texture* texture, std::span<const Vertex> corners, std::span<const int> indices);
  // The same for a texture that repeats itself beyond 0..1.
  void Tiled(Texture& texture, std::span<const Vertex> corners, std::span<const int> indices);
  // The corners in order around the box, the lower left first.
  void Quad(Texture* texture, const Rect& part, const Vec2 (&corners)[4], Pixel color);
  // One picture many times, quickly: a frame may hold ten thousand.
  struct Square {
    Vec2 middle, right;  // pixels; `right` leads from the middle to the right edge
    Pixel color;
  };
  void Squares(const SpriteData& picture, std::span<const Square> squares);

  // Nothing is drawn outside; clips within clips shrink. In whole screen pixels.
  void PushClip(const Rect& box);
  void PopClip();
  const Rect& Clip() const { return clips.back(); }

  // From here on everything is that much fainter.
  void SetOpacity(float fraction) { opacity = fraction; }

  // From here on colours add to what is there instead of covering it.
  void SetLight(bool on);

  void Flush();

 private:
  void Use(Texture* texture, float shrink);
  Vertex Corner(Vec2 at, Pixel color, Vec2 uv) const;
  void AddQuad(const Rect& part, const Vec2 (&corners)[4], Pixel color);
  void AddVisible(const Texture& texture, const Rect& part, const Rect& box, Pixel color);
  void ApplyClip();
  void Blend(int mode);  // the library's number

  Screen& screen;
  float height = 0;
  const Texture* source = nullptr;
  SDL_Texture* current = nullptr;  // a version of the source
  bool isLight = false;
  float opacity = 1;
  std::vector<Vertex> corners;
  std::vector<int> indices;
  std::vector<Rect> clips;
};
