#pragma once
#include <string>

#include "net/synced.h"

class BoxCollider;
class Connection;

// An animal of the sea, which players hunt with harpoons. Who creates one sets its values before it
// is spawned.
class AnimalEntity : public NetComponent {
 public:
  Synced<std::string> animalName{this, "Whale"};
  Synced<std::string> mapId{this};
  Synced<int> hp{this, 500}, maxHp{this, 500};
  Synced<bool> isDead{this};

  // On the server.
  int minGoldReward = 0, maxGoldReward = 0, minExpReward = 0, maxExpReward = 0;
  Ref<BoxCollider> spawnZoneBounds;  // where it may return
  void ServerChooseRandomSpawnSprite() {}

  void TakeDamage(int /*damage*/, Connection& /*attacker*/) {}
  void ServerTickAnimal(float /*seconds*/) {}
};
