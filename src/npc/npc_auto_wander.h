#pragma once
#include "engine/component.h"
#include "engine/vector.h"

class BoxCollider;

// Lets a computer ship cruise around on the server when it has nothing else to do: always to some
// place not far away.
class NpcAutoWander_UseShipRouteMove : public Component {
 public:
  Ref<BoxCollider> seaBounds;  // where it may go; none: wherever the ship may sail

  void Rest();  // for two seconds
  void ServerTickWander();

  void Fields(FieldVisitor& field) override;

 private:
  Vec2 PickTarget() const;

  float minTravelDistanceWorld = 3, maxWanderRadius = 28;
  int maxTries = 15;
  float npcFieldsPerSecond = 5.5f, npcSpeedMultiplier = 1;

  double restsUntil = 0, nextCourse = 0;
  bool wasAlone = true;  // nobody was on its map
};
