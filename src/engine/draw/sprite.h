#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/draw/shapes.h"

class Texture;

// A part of a texture that stands somewhere: where its pivot is, how large it is in the world, how
// it stretches. Sprites of the same resource are the same; a headless world knows only their paths.
struct SpriteData {
  std::string path, name;  // "EliteSpriteSets/new_player", "up1"
  std::shared_ptr<Texture> texture;
  Rect pixels;  // in the texture, from its lower left corner
  float pixelsPerUnit = 100;
  Vec2 pivot{0.5f, 0.5f};  // fraction of the size
  struct Border {
    float left = 0, bottom = 0, right = 0, top = 0;
    bool operator==(const Border&) const = default;
  } border;                   // these many pixels keep their size when the sprite is sliced
  std::vector<Vec2> outline;  // in world units around the pivot; may be empty

  Vec2 Size() const { return pixels.Size() / pixelsPerUnit; }  // in world units
  Rect Box() const {                                           // in world units around the pivot
    Vec2 size = Size();
    return {-pivot.x * size.x, -pivot.y * size.y, size.x, size.y};
  }
  Rect TextureBox() const;              // as fractions of the texture
  bool IsSolidAt(Vec2 fraction) const;  // opacity of at least 0.1 at this fraction of the sprite
};

// A kept sprite or none. Copying and comparing cost next to nothing.
class Sprite {
 public:
  Sprite() = default;
  Sprite(std::nullptr_t) {}
  explicit Sprite(SpriteData data) : data(std::make_shared<const SpriteData>(std::move(data))) {}
  // A whole run-time texture as a sprite.
  explicit Sprite(std::shared_ptr<Texture> texture, Vec2 pivot = {0.5f, 0.5f},
                  float pixelsPerUnit = 100);

  explicit operator bool() const { return bool(data); }
  const SpriteData* operator->() const { return data.get(); }
  const SpriteData& operator*() const { return *data; }
  bool operator==(const Sprite&) const = default;

 private:
  std::shared_ptr<const SpriteData> data;
};

// Scenes name a sprite by its path, a frame of a set by "path:frame".
void ReadField(const class Json& json, Sprite& value);

// The sprites among the resources. A json file beside a picture may name frames ("frames") or
// correct the single sprite (pivot, border, outline, pixels per unit). Repeated questions are
// cheap, also for what is missing.
namespace Sprites {
Sprite Load(const std::string& path);                            // "World/ring"
Sprite Load(const std::string& path, const std::string& frame);  // one frame of a set
std::vector<Sprite> LoadSet(const std::string& path);            // all frames in the file's order
}  // namespace Sprites
