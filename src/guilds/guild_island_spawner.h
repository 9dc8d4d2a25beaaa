#pragma once
#include "engine/component.h"
#include "engine/vector.h"

class GuildIslandTower;

// One guild island: its map and the places of its twelve towers.
class GuildIslandSpawner : public Component {
 public:
  std::string islandId = "5-1";
  std::string mapId;                   // empty: the island's own id
  std::string towerPrefab;             // a template
  std::vector<Vec2> towerSpawnPoints;  // in the world; the index is the tower's slot

  // Whether that place of the map is within a distance of an island or one of its towers.
  static bool IsNearGuildIsland(const std::string& mapId, Vec3 position, float radius);

  Object* GetTowerPrefabForLevel(uint8_t /*level*/) const { return nullptr; }
  bool UsesDedicatedLevelPrefabs() const { return false; }
  void SpawnTowersServer() {}
  GuildIslandTower* SpawnTowerForSlotServer(uint8_t /*slot*/) { return nullptr; }

  void Fields(FieldVisitor& field) override;
};
