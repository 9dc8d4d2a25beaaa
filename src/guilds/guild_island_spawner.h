#pragma once
#include "engine/component.h"
#include "engine/vector.h"

// One guild island: its map and the places of its twelve towers.
class GuildIslandSpawner : public Component {
 public:
  std::string islandId = "5-1";
  std::string mapId;                   // empty: the island's own id
  std::string towerPrefab;             // a template
  std::vector<Vec2> towerSpawnPoints;  // in the world; the index is the tower's slot

  void Fields(FieldVisitor& field) override;
};
