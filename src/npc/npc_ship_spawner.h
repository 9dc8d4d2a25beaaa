#pragma once
#include "npc/map_spawner.h"

class NpcShip;

// One kind of computer ship, and how many of it each map gets.
struct NpcType {
  std::string templateName, npcName = "Pirate";
  int count = 3;
  int hp = 100, gold = 50, pearls = 5, exp = 25;
  int npcDamage = 5, npcMinDamage = 5, npcMaxDamage = 5;
  float npcAttackCooldown = 2, npcAttackRange = 6;
  bool autoAggroOnProximity = false;
  float proximityAggroRange = 6;  // 0: its attack range

  void Fields(FieldVisitor& field);
  void SetUp(NpcShip& ship, const std::string& map) const;
};

// When enough ships of a kind were sunk, an admiral comes where the last one sank.
struct NpcAdmiralSpawnRule {
  std::string triggerNpcName = "Pirate";
  std::string targetMapId;  // empty: the spawner's first one
  std::vector<std::string> linkedMapIds;
  int killsRequired = 5;
  bool onlyOneAdmiralAlive = true;  // sinkings don't count while he lives
  bool resetCounterOnSpawn = true;
  NpcType admiral{.npcName = "Admiral",
                  .hp = 1000,
                  .gold = 500,
                  .pearls = 25,
                  .exp = 300,
                  .npcDamage = 20,
                  .npcMinDamage = 20,
                  .npcMaxDamage = 20,
                  .npcAttackCooldown = 2.5f,
                  .npcAttackRange = 8};

  int currentKills = 0;
  Ref<NpcShip> activeAdmiral;

  void Fields(FieldVisitor& field);
};

// Fills maps with computer ships, and sends an admiral when enough of them were sunk.
class NpcShipSpawner : public MapSpawner {
 public:
  NpcShipSpawner() : MapSpawner({"SpawnNpc", "NpcSpawn", "ships", "NPCs"}) {}

  static void NotifyNpcKilled(const std::string& killedMapId, const std::string& npcName,
                              Vec3 deathPosition, NpcShip& dead);

  void Fields(FieldVisitor& field) override;

 private:
  std::vector<Kind> Kinds() const override;
  bool Tracks(const NpcAdmiralSpawnRule& rule, const std::string& map) const;
  void Count(NpcAdmiralSpawnRule& rule, const std::string& map, const std::string& npcName,
             Vec3 place, NpcShip& dead);
  void SpawnAdmiral(NpcAdmiralSpawnRule& rule, const std::string& map, Vec3 wreck);
  Vec3 FindPlaceBeside(Vec3 wreck, const std::string& map) const;

  std::vector<NpcType> npcTypes;
  std::vector<NpcAdmiralSpawnRule> admiralRules;
};
