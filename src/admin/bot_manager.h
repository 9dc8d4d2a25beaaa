#pragma once
#include <string>
#include <vector>

#include "engine/component.h"
#include "engine/cooldown.h"

class BotAIController;
class ShipRouteMove;

// Fills the server's sea with ships that sail like players' but belong to nobody: their player ids
// are negative. They think in turn, never more than a quarter of them in one frame.
class BotManager : public Component {
 public:
  void SpawnBots(int count);
  void ClearAllBots();
  const std::vector<Ref<ShipRouteMove>>& GetHumanPlayersCached();  // at most 2 seconds old

  // What each bot has aboard, and gets again when it is used up.
  std::string defaultCannonId = "cannon_30pound", defaultAmmoId = "ammo_hollow";
  int defaultCannonCount = 20, defaultAmmoCount = 9999, speedStoneCount = 999;

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  void SpawnBot();

  int autoSpawnCount = 0;
  std::vector<std::string> mapIds = {"1-1"};  // in turn
  float aiTicksPerSecond = 5;                 // of each bot
  bool logSpawns = true;

  std::vector<Ref<BotAIController>> bots;
  size_t next = 0;
  int spawned = 0;
  std::vector<Ref<ShipRouteMove>> humans;
  Cooldown humanSearch;
};
