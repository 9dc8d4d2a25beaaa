#pragma once
#include <array>
#include <string>
#include <string_view>

#include "engine/draw/sprite.h"

class Json;

// How a player's ship looks from all sides: twelve pictures with raised sails and twelve with
// lowered ones. Each of the four straight headings has two that take turns while the ship sails.
// Any of them may be missing.
struct EliteSpriteSet {
  enum Frame {
    Up1,
    Up2,
    Down1,
    Down2,
    Left1,
    Left2,
    Right1,
    Right2,
    UpLeft,
    UpRight,
    DownLeft,
    DownRight,
    FrameCount
  };
  using Frames = std::array<Sprite, FrameCount>;

  Frames raised, lowered;

  bool IsEmpty() const { return raised == Frames() && lowered == Frames(); }

  // From a resource, such as "EliteSpriteSets/new_player". Without one all pictures are missing.
  static EliteSpriteSet Load(const std::string& path);
  // Those of a resource whose names begin so.
  static Frames LoadFrames(const std::string& path, std::string_view prefix);
};

// Templates name a set by its path.
void ReadField(const Json& json, EliteSpriteSet& value);
