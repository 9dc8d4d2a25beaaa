#pragma once
#include <string>
#include <vector>

#include "engine/draw/curve.h"
#include "engine/draw/sprite.h"

// The pictures of a folder in the order of their numbers, each one world unit large. Without any,
// one glowing disc in these colours, so that no shot is ever invisible. Ask once.
std::vector<Sprite> LoadEffectPictures(const std::string& folder, const Color& core,
                                       const Color& rim);

// A disc of so many pixels, a hundred to a world unit unless said otherwise.
Sprite MakeDisc(int pixels, const Color& core, const Color& rim, float pixelsPerUnit = 100);

// A ball of fire with these colours from its middle outwards.
Sprite MakeFireball(const Curve<Color>& colors);
