#pragma once
#include <string>
#include <vector>

#include "engine/draw/curve.h"
#include "engine/draw/sprite.h"

// The pictures of a folder in the order of their numbers, each one world unit large. Without any,
// one glowing disc in these colours, so that no shot is ever invisible. Ask once.
std::vector<Sprite> LoadEffectPictures(const std::string& folder, const Color& core,
                                       const Color& rim);

// One picture, or else a disc of so many pixels.
Sprite LoadEffectPicture(const std::string& path, int pixels, const Color& core, const Color& rim);

// A ball of fire with these colours from its middle outwards.
Sprite MakeFireball(const Curve<Color>& colors);
