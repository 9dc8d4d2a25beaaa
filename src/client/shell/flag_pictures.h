#pragma once
#include <string>

#include "engine/draw/sprite.h"

// The flag of a language: the resource Flags/flag_<code>, or a simple one drawn here. Repeated
// questions are cheap.
Sprite GetFlagSprite(const std::string& code);
