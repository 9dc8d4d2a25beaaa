#pragma once
#include "engine/vector.h"

// The colours of what the player reads.
namespace Palette {
constexpr Color gold{0.910f, 0.725f, 0.353f};       // titles, what is selected
constexpr Color cream{0.953f, 0.906f, 0.788f};      // text
constexpr Color faded{0.725f, 0.659f, 0.541f};      // secondary text
constexpr Color ink{0.227f, 0.149f, 0.086f};        // text on parchment
constexpr Color green{0.310f, 0.722f, 0.310f};      // success, what is one's own, health
constexpr Color amber{0.941f, 0.627f, 0.188f};      // warnings
constexpr Color red{0.878f, 0.314f, 0.220f};        // errors, enemies
constexpr Color lightBlue{0.561f, 0.784f, 0.910f};  // pearls, information
}  // namespace Palette
