#pragma once
#include "engine/component.h"
#include "engine/vector.h"

class GuildIslandTower;

// One guild island: its map, the places of its twelve towers, and the templates of these.
class GuildIslandSpawner : public Component {
 public:
  std::string islandId = "5-1";
  std::string mapId;  // empty: the island's own id
  // Templates. Without those of levels 2 and 3, all towers come from the first and are made
  // stronger by GuildIslandSystem.
  std::string towerPrefab, towerPrefabLevel2, towerPrefabLevel3;
  std::vector<Vec2> towerSpawnPoints;  // in the world; the index is the tower's slot

  const std::string& MapId() const { return mapId.empty() ? islandId : mapId; }

  // Whether that place of the map is within a distance of an island or one of its towers.
  static bool IsNearGuildIsland(const std::string& mapId, Vec3 position, float radius);

  // Reads the templates of all islands, so that no frame waits for them when towers come in sight.
  static void RegisterAllTowerPrefabsEarly();

  Object* GetTowerPrefabForLevel(uint8_t level) const;  // or the nearest one that there is
  bool UsesDedicatedLevelPrefabs() const {
    return !towerPrefabLevel2.empty() || !towerPrefabLevel3.empty();
  }

  // On the server: what GuildIslandSystem says stands there, once; and a single tower.
  void SpawnTowersServer();
  GuildIslandTower* SpawnTowerForSlotServer(uint8_t slot);

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  bool spawnedOnce = false;
};
