/*
 * Turns resource paths and json descriptions into shared sprites that no longer change. A load
 * goes through Find, which picks the store for the current kind of world, fills in a sheet when a
 * path is asked for the first time, and returns it together with the store's lock. ReadSheet
 * describes the whole picture first and copies that for each frame, so a frame inherits what it
 * does not set itself. The constructor for run-time textures goes past the stores.
 */
#include "engine/draw/sprite.h"

#include <mutex>
#include <nlohmann/json.hpp>
#include <unordered_map>

#include "engine/draw/texture.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/resources.h"
#include "engine/world.h"

// Needs a texture, which sprites of headless worlds lack. 32 pixels of a texture 128 wide become
// 0.25.
Rect SpriteData::TextureBox() const {
  float width = float(texture->Width()), height = float(texture->Height());
  return {pixels.x / width, pixels.y / height, pixels.width / width, pixels.height / height};
}

bool SpriteData::IsSolidAt(Vec2 fraction) const {
  if (!texture || !Rect{0, 0, 1, 1}.Contains(fraction)) return false;
  // Fraction 1 would land one pixel too far: a sprite 32 wide at x = 64 gives 96, which is held at
  // 95.
  Vec2 at = pixels.At(fraction), last = pixels.Max() - Vec2{1, 1};
  return texture->IsSolidAt(int(std::min(at.x, last.x)), int(std::min(at.y, last.y)));
}

Sprite::Sprite(std::shared_ptr<Texture> texture, Vec2 pivot, float pixelsPerUnit) {
  if (!texture) return;
  SpriteData made;
  // The size must be read before the texture is moved away below.
  made.pixels = {0, 0, float(texture->Width()), float(texture->Height())};
  made.texture = std::move(texture);
  made.pivot = pivot;
  made.pixelsPerUnit = pixelsPerUnit;
  data = std::make_shared<const SpriteData>(std::move(made));
}

namespace {

using Description = nlohmann::ordered_json;  // keeps the order of the frames

// All that one picture holds.
struct Sheet {
  Sprite whole;
  std::vector<Sprite> frames;
  std::unordered_map<std::string, Sprite> byName;
};

// Whatever the json leaves out stays as it is.
void Describe(SpriteData& sprite, const Description& json) {
  if (auto rect = json.find("rect"); rect != json.end()) {
    // The json counts from the upper edge, the sprite from the lower: in a picture 256 high, top 0
    // and height 64 give y = 192.
    float x = rect->at(0), top = rect->at(1), width = rect->at(2), height = rect->at(3);
    sprite.pixels = {x, float(sprite.texture->Height()) - top - height, width, height};
  }
  sprite.pixelsPerUnit = json.value("pixelsPerUnit", sprite.pixelsPerUnit);
  if (auto pivot = json.find("pivot"); pivot != json.end())
    sprite.pivot = {pivot->at(0), pivot->at(1)};
  if (auto border = json.find("border"); border != json.end())
    sprite.border = {border->at(0), border->at(1), border->at(2), border->at(3)};
  if (auto outline = json.find("outline"); outline != json.end()) {
    // A frame starts with the sheet's outline, and its own must replace that, not extend it.
    sprite.outline.clear();
    for (auto& point : *outline) sprite.outline.push_back({point.at(0), point.at(1)});
  }
}

Sheet ReadSheet(const std::string& path) {
  Sheet sheet;
  SpriteData sprite{path};
  sprite.texture = Texture::Load(path);
  if (!sprite.texture) return sheet;
  sprite.pixels = {0, 0, float(sprite.texture->Width()), float(sprite.texture->Height())};
  try {
    auto text = ReadResource(ResourceKind::SpriteSet, path);
    Description json = text ? Description::parse(*text) : Description::object();
    Describe(sprite, json);
    if (auto frames = json.find("frames"); frames != json.end()) {
      for (auto& [name, description] : frames->items()) {
        SpriteData frame = sprite;
        frame.name = name;
        Describe(frame, description);
        // The list keeps the file's order for LoadSet and the map finds single names; both share
        // the same data.
        sheet.byName[name] = sheet.frames.emplace_back(std::move(frame));
      }
    }
  } catch (const Description::exception& error) {
    // Frames read before the error stay, and so does the picture itself.
    LogWarning("The description of the picture ", path, " is broken: ", error.what());
  }
  sheet.whole = Sprite(std::move(sprite));
  return sheet;
}

bool IsHeadless() {
  World* world = World::CurrentOrNone();
  return world && world->headless;
}

// The sheet may be used only while the lock is held, so callers copy their sprites out before this
// goes away.
struct FoundSheet {
  std::unique_lock<std::mutex> lock;
  Sheet& sheet;
};

// Sprites never change, so all worlds of the program share them. Headless worlds have a store of
// their own, where a sprite is only its name. What is missing stays as an empty sheet.
FoundSheet Find(const std::string& path) {
  struct Store {
    std::mutex mutex;
    std::unordered_map<std::string, Sheet> sheets;
  };
  static Store drawn, headless;
  Store& store = IsHeadless() ? headless : drawn;
  // Held while reading too, so two threads don't read one picture twice. ReadSheet must therefore
  // not come back to Find.
  std::unique_lock lock(store.mutex);
  auto [found, isNew] = store.sheets.try_emplace(path);
  if (isNew && !path.empty()) {
    if (IsHeadless())
      found->second.whole = Sprite(SpriteData{path});
    else
      found->second = ReadSheet(path);
  }
  return {std::move(lock), found->second};
}

}  // namespace

namespace Sprites {

Sprite Load(const std::string& path) { return Find(path).sheet.whole; }

Sprite Load(const std::string& path, const std::string& frame) {
  auto [lock, sheet] = Find(path);
  if (auto found = sheet.byName.find(frame); found != sheet.byName.end()) return found->second;
  if (!IsHeadless()) return {};
  // Kept under its name because sprites compare by pointer: a second load must return the same
  // one.
  return sheet.byName[frame] = Sprite(SpriteData{path, frame});
}

std::vector<Sprite> LoadSet(const std::string& path) { return Find(path).sheet.frames; }

}  // namespace Sprites

void ReadField(const Json& json, Sprite& value) {
  // Splits at the first colon, so "a:b:c" is frame "b:c" of "a".
  std::string name = json.AsText();
  size_t colon = name.find(':');
  value = colon == name.npos ? Sprites::Load(name)
                             : Sprites::Load(name.substr(0, colon), name.substr(colon + 1));
}
