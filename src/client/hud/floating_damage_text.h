#pragma once
#include <string>

#include "engine/component.h"
#include "engine/vector.h"

// A number that rises from a ship or animal and tells what a hit took or a repair gave.
class FloatingDamageText : public Component {
 public:
  static void Spawn(Vec3 /*position*/, int /*damage*/, const Color&) {}
  static void SpawnCrit(Vec3 /*position*/, int /*damage*/,
                        const Color& = {0.78f, 0.63f, 0.02f, 1}) {}
  static void SpawnHealing(Vec3 /*position*/, int /*amount*/, const Color&) {}

  // Belong to the last number: the sign of what had its share in it, and another colour.
  static void SpawnIcon(Vec3 /*position*/, const std::string& /*spritePath*/,
                        const Color& /*tint*/) {}
  static void ForceLastTextColor(const Color&) {}
};
