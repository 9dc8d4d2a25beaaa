#pragma once
#include <string>

#include "engine/component.h"
#include "engine/vector.h"
#include "world/map_followers.h"

// Rises from the sea over the event's boss when it appears, and fades.
class BossSpawnText : public Component, public TransientEffect {
 public:
  static void Spawn(Vec3 boss, const std::string& name);
  void OnUpdate() override;

 private:
  float age = 0;
};
