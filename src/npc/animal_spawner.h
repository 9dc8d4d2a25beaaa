#pragma once
#include <string>

#include "engine/component.h"
#include "engine/vector.h"

class BoxCollider;

// Fills maps with sea animals. All that the server puts into the sea shares its budget and finds
// its place here.
class AnimalSpawner : public Component {
 public:
  static bool CanSpawnThisFrame() { return true; }
  static void RegisterSpawn() {}  // counts one

  // In open water, off the guild islands of the named map. Without a sea box it is looked for
  // within the circle.
  static Vec3 GetRandomGridPosition(const BoxCollider* /*sea*/, Vec2 /*fallbackCenter*/,
                                    float /*fallbackRadius*/,
                                    const std::string& /*avoidGuildIslandMapId*/) {
    return {};
  }
};
