#pragma once
#include <array>
#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/cooldown.h"
#include "engine/worker_pool.h"
#include "engine/world.h"
#include "guilds/guild_island_store.h"
#include "persistence/deal.h"
#include "protocol/guild_island_messages.h"

class Connection;
class DatabaseManager;
class GuildIslandSpawner;
class GuildIslandTower;
class NpcShip;

// The war for the guild islands, on the server. An island falls when its last tower is sunk; it
// then belongs to the guild that did most of the damage, which may build, repair and upgrade towers
// out of its treasury, buys cheaper and hits computer ships harder.
//
// The islands in memory are the truth and reach the database behind it: what has changed of one is
// written whole, and again until that succeeds. What is paid goes through the saving door together
// with the treasury. The two never write the same island at the same time, so an old state never
// undoes paid work.
class GuildIslandSystem : public Component {
 public:
  static constexpr int MaxTowerSlots = 12;
  static GuildIslandSystem* Instance() { return World::Current().FindFirst<GuildIslandSystem>(); }

  // What the islands of a player's guild are worth to him; three count at most.
  static int GetOwnedIslandBonusCountForPlayer(int playerId);
  static float GetMarketDiscountPercentForPlayer(int playerId);
  static float GetNpcDamageBonusPercentForPlayer(int playerId);
  static int GetOwnedIslandCountForGuildStatic(int guildId);  // all

  // Primary places (T2, T4 ... T12) always hold a tower, the others only what their owner builds.
  static bool IsPrimaryTowerSlot(int slot) { return slot < MaxTowerSlots && slot % 2 == 1; }

  // An island's spawner asks which towers stand, and reports those that it has made.
  void RegisterIslandSpawner(GuildIslandSpawner& spawner);
  bool ShouldSpawnSlotOnInit(const std::string& islandId, uint8_t slot) const;
  uint8_t GetTowerLevelForSpawn(const std::string& islandId, uint8_t slot) const;
  void RegisterTowerServer(const std::string& islandId, uint8_t slot, GuildIslandTower& tower);

  void OnTowerDamagedServer(const std::string& islandId, uint8_t slot, GuildIslandTower& tower);
  void OnTowerKilledServer(const std::string& islandId, uint8_t slot, GuildIslandTower& tower);
  void OnTowerRepairedServer(const std::string& islandId, uint8_t slot, GuildIslandTower& tower);

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  struct Slot : StoredTower {
    Ref<GuildIslandTower> tower;
    // Somebody pays for it just now.
    bool isRepairBeingPaid = false, isWorkBeingPaid = false;
    bool IsBeingPaid() const { return isRepairBeingPaid || isWorkBeingPaid; }
  };
  struct IslandState {
    std::string islandId;
    int ownerGuildId = 0;  // 0: nobody's
    std::string ownerTag;
    int64_t capturedAtUnix = 0;
    Ref<GuildIslandSpawner> spawner;
    std::array<Slot, MaxTowerSlots> slots;
    bool isFalling = false;  // its new owner's tag isn't known yet
    RoutineHandle respawn;
    Cooldown attackNotice;
    bool isDirty = false;    // since the last snapshots
    bool isUnsaved = false;  // since it was last written
    bool isBeingSaved = false;
    int payments = 0;  // under way
  };
  IslandState& AddIsland(const std::string& islandId);
  IslandState* Find(const std::string& islandId);
  const IslandState* Find(const std::string& islandId) const;

  // Its towers: guild_island_system.cpp
  Routine BeginOnceServerRuns();
  void Load();
  void Apply(const StoredGuildIslands& stored);
  Routine SpawnAll();
  static void MarkChanged(IslandState& island);
  static NpcShip* ShipIn(const Slot& slot);  // none where no tower was made
  static bool IsAfloat(const Slot& slot);
  static void ApplyTowerLevelStats(IslandState& island, uint8_t slot);
  static void ApplyOwnerToTower(const IslandState& island, uint8_t slot);
  NpcShip* MakeTowerAnew(IslandState& island, uint8_t slot);
  void ReplaceTowerWithLevelPrefab(IslandState& island, uint8_t slot);
  void ProcessTowerRepairsAndUpgrades();
  void FinishWork(IslandState& island, uint8_t slot);
  bool Repair(Slot& slot) const;  // whether that has changed it
  void ResolveCapture(IslandState& island);
  void AskForNewOwnersTag(IslandState& island);
  void ResetSlots(IslandState& island);
  void ChangeOwner(IslandState& island, const std::string& tag);
  void ScheduleRespawn(IslandState& island);
  Routine Respawn(IslandState& island);

  static void AddTo(StoredGuildIslands& stored, IslandState& island);
  void SaveChangedIslands();
  void FlushAllTowerStatesSync();

  // What members order: guild_island_orders.cpp
  struct Order;
  void HandleOrders();
  void RepairTower(Connection& client, const GuildIslandRepairMessage& message);
  void RepairAllTowers(Connection& client, const GuildIslandRepairAllMessage& message);
  void BuildTower(Connection& client, const GuildIslandBuildTowerMessage& message);
  void UpgradeTower(Connection& client, const GuildIslandUpgradeMessage& message);
  Order BeginOrder(Connection& client, const std::optional<std::string>& islandId);
  static void Apply(const Order& order, StoredTower& tower);
  static void SetBeingPaid(const Order& order, bool isBeingPaid);
  Routine Pay(Order order);
  void Finish(const Order& order, const DealResult<>& result);

  // What players are told: guild_island_news.cpp
  void HandleSubscriptions();
  void Subscribe(Connection& client, bool isWatching);
  GuildIslandSnapshotMessage BuildSnapshotForGuild(int guildId) const;
  // To the members who watch, of each guild that is due.
  void SendSnapshots(const std::function<bool(int guildId)>& isDue);
  void SendDirtySnapshots();
  GuildIslandOwnershipMapMessage OwnershipMap() const;
  void SendAttackToast(const IslandState& island);

  std::vector<std::string> islandIds{"5-1", "5-2", "6-1", "6-2", "7-1", "7-2", "8-1", "8-2"};
  static constexpr int64_t repairDelayAfterDamage = 60, rebuildDelayAfterKill = 1200;  // seconds
  static constexpr int64_t repairCostPerTowerGold = 10'000;
  float respawnDelayAfterCapture = 30, attackToastCooldown = 30, snapshotHz = 1;
  int repairAmountPerTick = 10'000;
  float repairTickSeconds = 5;
  float level2UpgradeSeconds = 900, level3UpgradeSeconds = 1500, buildExtraTowerSeconds = 300;
  int64_t level2UpgradePearlsCost = 200'000, level3UpgradePearlsCost = 350'000;
  int64_t buildExtraTowerGoldCost = 1'000'000;
  int spawnerBatchPerFrame = 1;

  // For good: what waits for the database keeps references to them.
  std::map<std::string, IslandState> states;
  Ref<DatabaseManager> database;
  bool isLoaded = false, isLoading = false;
  WorkerPool writer{1};  // so that the last flush comes after the save before it
  Cooldown saving;

  struct Habits {  // of a player, for as long as the server runs
    Cooldown order, question, snapshot, attackNotice;
    bool notifyOnAttack = true;
  };
  std::unordered_map<int, Habits> habits;
  std::vector<Ref<Connection>> subscribers;
};
