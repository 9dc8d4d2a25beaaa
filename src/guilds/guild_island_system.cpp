/*
 * Runs the islands from the first load to the last save. Once the server is active, the stored
 * state is laid over the defaults and the spawners make their towers, which are registered in
 * their slots. Reports of damage and sinking come in by island id and slot, a timer carries
 * repairs and building work forward, and the sinking of the last tower decides the owner. Changes
 * set flags on the island, which a timer and OnUpdate later turn into snapshots and database
 * writes. Database answers return through callbacks that hold on to islands, so an entry of states
 * must never be removed.
 */
#include "guilds/guild_island_system.h"

#include <algorithm>
#include <thread>

#include "engine/clock.h"
#include "engine/fields.h"
#include "engine/numbers.h"
#include "guilds/guild_island_spawner.h"
#include "guilds/guild_island_tower.h"
#include "guilds/guild_system.h"
#include "guilds/tower_strength.h"
#include "net/net_server.h"
#include "net/record.h"
#include "npc/npc_ship.h"
#include "persistence/database_manager.h"

static const Registered<GuildIslandSystem> registered;

static constexpr double loadRetry = 5, saveRetry = 1;  // seconds
static constexpr double flushPatience = 20;            // and the last try may take ten more
static constexpr int bonusIslands = 3;
static constexpr double wreckRemains = 3;  // of towers that leave with their owner

int GuildIslandSystem::GetOwnedIslandCountForGuildStatic(int guildId) {
  const auto* islands = Instance();
  if (!islands || guildId <= 0) return 0;
  return int(std::ranges::count_if(
      islands->states, [=](const auto& entry) { return entry.second.ownerGuildId == guildId; }));
}

int GuildIslandSystem::GetOwnedIslandBonusCountForPlayer(int playerId) {
  if (playerId <= 0) return 0;
  return std::min(GetOwnedIslandCountForGuildStatic(GuildSystem::GetGuildId(playerId)),
                  bonusIslands);
}

float GuildIslandSystem::GetMarketDiscountPercentForPlayer(int playerId) {
  return 3 * float(GetOwnedIslandBonusCountForPlayer(playerId));
}

// One island gives about 1.67 percent, two about 3.33 and three 5, which is also the cap.
float GuildIslandSystem::GetNpcDamageBonusPercentForPlayer(int playerId) {
  return std::min(1.6666666f * float(GetOwnedIslandBonusCountForPlayer(playerId)), 5.f);
}

void GuildIslandSystem::Fields(FieldVisitor& field) {
  field("islandIds", islandIds);
  field("respawnDelayAfterCapture", respawnDelayAfterCapture);
  field("attackToastCooldown", attackToastCooldown);
  field("snapshotHz", snapshotHz);
  field("repairAmountPerTick", repairAmountPerTick);
  field("repairTickSeconds", repairTickSeconds);
  field("level2UpgradeSeconds", level2UpgradeSeconds);
  field("level3UpgradeSeconds", level3UpgradeSeconds);
  field("buildExtraTowerSeconds", buildExtraTowerSeconds);
  field("level2UpgradePearlsCost", level2UpgradePearlsCost);
  field("level3UpgradePearlsCost", level3UpgradePearlsCost);
  field("buildExtraTowerGoldCost", buildExtraTowerGoldCost);
  field("spawnerBatchPerFrame", spawnerBatchPerFrame);
}

// Returns the island that is there or makes it, so a spawner may name one that islandIds lacks. In
// a new island the bool serves as the level: slot 0 gets 0, slot 1 gets 1.
auto GuildIslandSystem::AddIsland(const std::string& islandId) -> IslandState& {
  const auto [found, isNew] = states.try_emplace(islandId);
  IslandState& island = found->second;
  if (isNew) {
    island.islandId = islandId;
    for (int slot = 0; slot < MaxTowerSlots; ++slot)
      island.slots[slot].level = IsPrimaryTowerSlot(slot);
  }
  return island;
}

auto GuildIslandSystem::Find(const std::string& islandId) const -> const IslandState* {
  const auto found = states.find(islandId);
  return found == states.end() ? nullptr : &found->second;
}

auto GuildIslandSystem::Find(const std::string& islandId) -> IslandState* {
  return const_cast<IslandState*>(std::as_const(*this).Find(islandId));
}

// The islands have to exist before the load is applied, because Apply passes over rows whose
// island it can't find.
void GuildIslandSystem::OnCreate() {
  for (const std::string& islandId : islandIds)
    if (!islandId.empty()) AddIsland(islandId);
  GetWorld().quitting.Add(*this, [this] { FlushAllTowerStatesSync(); });
}

void GuildIslandSystem::OnStart() { Start(BeginOnceServerRuns()); }

// Where no server ever runs, this waits on and nothing is loaded, ordered or saved.
Routine GuildIslandSystem::BeginOnceServerRuns() {
  while (!IsServerActive()) co_await NextFrame{};
  HandleOrders();
  HandleSubscriptions();
  Every(0, loadRetry, [this] { Load(); });
  // The lower bounds keep a setting of zero from dividing by zero or firing without pause: a
  // snapshotHz of 0 gives a pass every ten seconds.
  const double tick = std::max(repairTickSeconds, 1.f), pass = 1 / std::max(snapshotHz, 0.1f);
  Every(tick, tick, [this] { ProcessTowerRepairsAndUpgrades(); });
  Every(pass, pass, [this] { SendDirtySnapshots(); });
}

void GuildIslandSystem::Load() {
  if (isLoaded || isLoading) return;
  database = GetWorld().FindFirst<DatabaseManager>();
  if (!database)
    return LogWarning(
        "[GuildIslandSystem] DB ende nuk eshte gati. Pres perseri para spawn-it te kullave.");
  isLoading = true;
  database->Ask(
      "[GuildIslandSystem] DB ownership load deshtoi. Nuk spawn-oj kulla; do provoj perseri. "
      "Error: ",
      LoadAllGuildIslands, [this](const std::optional<StoredGuildIslands>& stored) {
        isLoading = false;
        if (stored) Apply(*stored);
      });
}

void GuildIslandSystem::Apply(const StoredGuildIslands& stored) {
  for (const GuildIslandRow& row : stored.islands)
    if (IslandState* island = Find(row.islandId)) {
      island->ownerGuildId = row.ownerGuildId;
      island->ownerTag = row.ownerTag;
      island->capturedAtUnix = row.capturedAtUnix;
    }
  for (const auto& [islandId, slot, tower] : stored.towers)
    if (IslandState* island = Find(islandId); island && slot < MaxTowerSlots) {
      // Assigns the stored part alone; the slot's tower and its payment flags stay as they are.
      static_cast<StoredTower&>(island->slots[slot]) = tower;
      if (IsPrimaryTowerSlot(slot)) island->slots[slot].level = std::max<uint8_t>(tower.level, 1);
    }
  // Set before the spawning starts: a spawner that registers from here on makes its towers at
  // once, and one that came earlier is served by SpawnAll.
  isLoaded = true;
  Start(SpawnAll());
  NetServer::Current().SendToAll(OwnershipMap());
}

Routine GuildIslandSystem::SpawnAll() {
  int count = 0;
  for (auto& [islandId, island] : states) {
    if (island.spawner) island.spawner->SpawnTowersServer();
    // Spreads the work over frames. With a batch of 3 it pauses after the third and sixth island;
    // islands without a spawner count as well, and a batch of 0 is taken as 1.
    if (++count % std::max(spawnerBatchPerFrame, 1) == 0) co_await NextFrame{};
  }
}

void GuildIslandSystem::RegisterIslandSpawner(GuildIslandSpawner& spawner) {
  AddIsland(spawner.islandId).spawner = spawner;
  if (isLoaded) spawner.SpawnTowersServer();
}

bool GuildIslandSystem::ShouldSpawnSlotOnInit(const std::string& islandId, uint8_t slot) const {
  const IslandState* island = Find(islandId);
  return IsPrimaryTowerSlot(slot) ||
         (island && slot < MaxTowerSlots && island->slots[slot].level > 0);
}

uint8_t GuildIslandSystem::GetTowerLevelForSpawn(const std::string& islandId, uint8_t slot) const {
  const IslandState* island = Find(islandId);
  if (!island || slot >= MaxTowerSlots) return 1;
  return std::clamp<uint8_t>(island->slots[slot].level, 1, 3);
}

void GuildIslandSystem::RegisterTowerServer(const std::string& islandId, uint8_t slot,
                                            GuildIslandTower& tower) {
  IslandState* island = Find(islandId);
  if (!island || slot >= MaxTowerSlots) return;
  // The tower goes into its slot first, since the two calls after it look it up there.
  island->slots[slot].tower = tower;
  ApplyTowerLevelStats(*island, slot);
  ApplyOwnerToTower(*island, slot);
  MarkChanged(*island);
}

void GuildIslandSystem::MarkChanged(IslandState& island) {
  island.isDirty = island.isUnsaved = true;
}

NpcShip* GuildIslandSystem::ShipIn(const Slot& slot) {
  return slot.tower ? slot.tower->Get<NpcShip>() : nullptr;
}

bool GuildIslandSystem::IsAfloat(const Slot& slot) {
  const NpcShip* ship = ShipIn(slot);
  return ship && !ship->isDead && ship->hp > 0;
}

// Templates of their own bring their own strength. The tower isn't healed.
void GuildIslandSystem::ApplyTowerLevelStats(IslandState& island, uint8_t slot) {
  NpcShip* ship = ShipIn(island.slots[slot]);
  if (!ship) return;
  uint8_t& level = island.slots[slot].level;
  level = std::clamp<uint8_t>(level, 1, 3);
  if (island.spawner && island.spawner->UsesDedicatedLevelPrefabs()) return;

  const auto [strength, reload] = TowerStrength::OfLevel(level);
  const auto scaled = [strength = strength](int value, int least) {
    return std::max(RoundHalfEven(strength * float(std::max(value, 1))), least);
  };
  // Scales from the template and not from the ship, so repeated calls don't add up: 1000 hit
  // points at a strength of 1.5 give 1500 each time, not 2250 at the second call.
  const Object& object = ship->GetObject();
  const NpcShip& original = *object.GetWorld().Template(object.templateName)->Get<NpcShip>();
  ship->maxHp = scaled(original.maxHp, 1);
  ship->hp = std::min(+ship->hp, +ship->maxHp);
  ship->npcDamage = ship->npcMinDamage = scaled(original.npcMinDamage, 1);
  ship->npcMaxDamage = scaled(original.npcMaxDamage, ship->npcMinDamage);
  ship->npcAttackCooldown = std::max(reload * std::max(original.npcAttackCooldown, 0.1f), 0.1f);
}

void GuildIslandSystem::ApplyOwnerToTower(const IslandState& island, uint8_t slot) {
  if (auto& tower = island.slots[slot].tower)
    tower->ServerSetOwnership(island.ownerGuildId, island.ownerTag, slot);
}

// A new one in place of the old one, of which nothing stays.
NpcShip* GuildIslandSystem::MakeTowerAnew(IslandState& island, uint8_t slot) {
  // Taken before the spawn, because the new tower's registration overwrites the slot. If the spawn
  // fails, the old tower stays; otherwise it goes once its successor exists.
  const Ref<GuildIslandTower> old = island.slots[slot].tower;
  if (!island.spawner || !island.spawner->SpawnTowerForSlotServer(slot)) return nullptr;
  if (old) GetWorld().Destroy(&old->GetObject());
  return ShipIn(island.slots[slot]);
}

void GuildIslandSystem::ReplaceTowerWithLevelPrefab(IslandState& island, uint8_t slot) {
  if (!island.spawner || !island.spawner->UsesDedicatedLevelPrefabs()) return;
  const NpcShip* old = ShipIn(island.slots[slot]);
  // Damage is carried over: 4000 hit points left stay 4000, or become the new maximum if that is
  // less. A sunk or absent ship gives 0, and the new one keeps what it came with.
  const int hp = old ? +old->hp : 0;
  NpcShip* ship = MakeTowerAnew(island, slot);
  if (ship && hp > 0) ship->hp = std::min(hp, +ship->maxHp);
}

void GuildIslandSystem::ProcessTowerRepairsAndUpgrades() {
  const int64_t now = UtcSeconds();
  for (auto& [islandId, island] : states)
    for (uint8_t number = 0; number < MaxTowerSlots && !island.isFalling; ++number) {
      Slot& slot = island.slots[number];
      const bool isFinished = slot.isUpgrading && now >= slot.upgradeFinishUnix;
      if (isFinished) FinishWork(island, number);
      // Repair stands first, so that finished work doesn't keep it from being called.
      if (Repair(slot) || isFinished) MarkChanged(island);
    }
}

void GuildIslandSystem::FinishWork(IslandState& island, uint8_t number) {
  Slot& slot = island.slots[number];
  // The new level must be in place before a tower is made, as the spawner asks for it. A fresh
  // place goes from 0 to 1; a target no higher than the present level changes nothing.
  slot.level = std::max(slot.level, slot.upgradeTargetLevel);
  slot.isUpgrading = false;
  slot.upgradeTargetLevel = 0;
  slot.upgradeFinishUnix = 0;
  if (!IsAfloat(slot)) return void(MakeTowerAnew(island, number));
  ReplaceTowerWithLevelPrefab(island, number);
  ApplyTowerLevelStats(island, number);
}

bool GuildIslandSystem::Repair(Slot& slot) const {
  // An order may run while the tower still waits: nothing is added until 60 seconds have passed
  // since the last damage, and the order stays on.
  if (!slot.isRepairing || !IsAfloat(slot) ||
      UtcSeconds() - slot.lastDamageUnix < repairDelayAfterDamage)
    return false;
  NpcShip& ship = *ShipIn(slot);
  ship.hp = std::min(+ship.maxHp, AddSaturated(+ship.hp, repairAmountPerTick));
  if (ship.hp == ship.maxHp) slot.StopRepair();
  return true;
}

void GuildIslandSystem::OnTowerDamagedServer(const std::string& islandId, uint8_t slot,
                                             GuildIslandTower&) {
  IslandState* island = Find(islandId);
  if (!island || slot >= MaxTowerSlots) return;
  // Hits are shown to players but don't by themselves cause a save; the lower hit points are
  // written with the next one that something else brings about.
  island->isDirty = true;
  island->slots[slot].lastDamageUnix = UtcSeconds();
  island->slots[slot].StopRepair();
  if (island->ownerGuildId > 0 && island->attackNotice.TryBegin(attackToastCooldown))
    SendAttackToast(*island);
}

void GuildIslandSystem::OnTowerRepairedServer(const std::string& islandId, uint8_t,
                                              GuildIslandTower&) {
  if (IslandState* island = Find(islandId)) MarkChanged(*island);
}

void GuildIslandSystem::OnTowerKilledServer(const std::string& islandId, uint8_t slot,
                                            GuildIslandTower&) {
  IslandState* island = Find(islandId);
  if (!island || slot >= MaxTowerSlots) return;
  island->slots[slot].lastDamageUnix = UtcSeconds();
  island->slots[slot].StopRepair();
  MarkChanged(*island);
  // Empty slots count as not afloat. The ship that was just sunk must already show as dead or
  // without hit points, or the island wouldn't fall.
  if (std::ranges::none_of(island->slots, IsAfloat)) ResolveCapture(*island);
}

// A tie goes to the guild that is met first: by slots, and in each by the first hits.
void GuildIslandSystem::ResolveCapture(IslandState& island) {
  GuildIslandTower::GuildDamage byGuild;
  for (const Slot& slot : island.slots)
    if (slot.tower) slot.tower->GetAllDamage(byGuild);
  const auto winner =
      std::ranges::max_element(byGuild, {}, [](auto& guild) { return guild.second; });
  // No guild did damage, or the owner's own did the most: the island keeps its owner and its
  // towers come back.
  if (winner == byGuild.end() || winner->first == island.ownerGuildId) {
    ScheduleRespawn(island);
    return;
  }
  island.ownerGuildId = winner->first;
  island.capturedAtUnix = UtcSeconds();
  // From here until the tag arrives, repairs, building work and saves pass this island by, so the
  // new owner isn't stored with the old one's towers.
  island.isFalling = true;
  AskForNewOwnersTag(island);
}

// Nobody's island has no tag, like that of a guild which is gone.
void GuildIslandSystem::AskForNewOwnersTag(IslandState& island) {
  // The guild id is copied for the worker. An empty tag is a valid answer; a failed query is
  // repeated a second later, with the island still falling.
  database->Ask(
      "[DB] LoadGuildTagByIdAsync error: ",
      [guildId = island.ownerGuildId](DatabaseConnection& db) {
        return LoadGuildTagById(db, guildId);
      },
      [this, &island](const std::optional<std::string>& tag) {
        if (tag) return ChangeOwner(island, *tag);
        After(saveRetry, [this, &island] { AskForNewOwnersTag(island); });
      });
}

void GuildIslandSystem::ChangeOwner(IslandState& island, const std::string& tag) {
  island.isFalling = false;
  island.ownerTag = tag;
  ResetSlots(island);
  for (uint8_t slot = 0; slot < MaxTowerSlots; ++slot) ApplyOwnerToTower(island, slot);
  MarkChanged(island);
  NetServer::Current().SendToAll(GuildIslandCapturedMessage{island.islandId, tag});
  SendSnapshots([](int) { return true; });  // those who lost it, too
  ScheduleRespawn(island);
}

// What the former owner built and paid for is gone.
void GuildIslandSystem::ResetSlots(IslandState& island) {
  for (int number = 0; number < MaxTowerSlots; ++number) {
    Slot& slot = island.slots[number];
    const bool isPrimary = IsPrimaryTowerSlot(number);
    // Replaces the stored part alone: level 1 or 0, no work or repair, and the time of the last
    // damage kept.
    static_cast<StoredTower&>(slot) = {.level = isPrimary, .lastDamageUnix = slot.lastDamageUnix};
    if (isPrimary || !slot.tower) continue;
    GetWorld().DestroyAfter(slot.tower->GetObject(), wreckRemains);
    slot.tower = nullptr;
  }
}

void GuildIslandSystem::ScheduleRespawn(IslandState& island) {
  island.respawn.Stop();
  island.respawn = Start(Respawn(island));
}

Routine GuildIslandSystem::Respawn(IslandState& island) {
  const double delay = respawnDelayAfterCapture;
  co_await Seconds{delay};
  for (uint8_t number = 0; number < MaxTowerSlots; ++number) {
    Slot& slot = island.slots[number];
    if (IsPrimaryTowerSlot(number)) {
      if (!slot.tower) MakeTowerAnew(island, number);
      ReplaceTowerWithLevelPrefab(island, number);
    }
    NpcShip* ship = ShipIn(slot);
    if (!ship) continue;
    // Otherwise damage from this fight would count when the island next falls.
    slot.tower->ResetDamageTracking();
    ship->ServerClearAggroState();
    if (ship->isDead) ship->ServerRespawnGuildTower();
    ApplyTowerLevelStats(island, number);
    slot.StopRepair();
  }
  MarkChanged(island);
}

void GuildIslandSystem::OnUpdate() {
  // Before the load the slots hold defaults, and saving them would overwrite the stored state. The
  // cooldown runs after a failed save.
  if (isLoaded && !saving.IsRunning()) SaveChangedIslands();
}

void GuildIslandSystem::AddTo(StoredGuildIslands& stored, IslandState& island) {
  stored.islands.push_back({island.islandId, island.ownerGuildId, {}, island.capturedAtUnix});
  for (uint8_t number = 0; number < MaxTowerSlots; ++number) {
    Slot& slot = island.slots[number];
    if (const NpcShip* ship = ShipIn(slot)) {
      slot.hp = ship->hp;
      slot.maxHp = ship->maxHp;
    }
    // A place being paid for is left out, so that this row can't undo what the payment writes.
    if (!slot.IsBeingPaid()) stored.towers.push_back({island.islandId, number, slot});
  }
}

void GuildIslandSystem::SaveChangedIslands() {
  StoredGuildIslands stored;
  std::vector<IslandState*> islands;
  for (auto& [islandId, island] : states) {
    if (!island.isUnsaved || island.isBeingSaved || island.isFalling || island.payments) continue;
    AddTo(stored, island);
    // Cleared before the write, so that a change made meanwhile sets it again and brings another
    // save.
    island.isUnsaved = false;
    island.isBeingSaved = true;
    islands.push_back(&island);
  }
  if (islands.empty()) return;
  database->Ask(
      "[DB] SaveGuildIslandTowerStateAsync error: ",
      [stored = std::move(stored)](DatabaseConnection& db) { SaveGuildIslands(db, stored); },
      [this, islands](bool isSaved) {
        for (IslandState* island : islands) {
          island->isBeingSaved = false;
          // Or-ed in, so a success doesn't wipe out a change made during the write.
          island->isUnsaved |= !isSaved;
        }
        if (!isSaved) saving.Begin(saveRetry);
      },
      writer);
}

// At the end of the server, which may wait.
void GuildIslandSystem::FlushAllTowerStatesSync() {
  if (!isLoaded) return;
  StoredGuildIslands stored;
  for (auto& [islandId, island] : states) {
    // The new owner is already set but the slots are still the old one's, so the fall is completed
    // here; the tag isn't needed, as it isn't stored.
    if (island.isFalling) ResetSlots(island);
    AddTo(stored, island);
  }
  const Stopwatch watch;
  // Waits for a save still under way; landing after this one, it would bring back older state.
  writer.Drain();
  for (int attempt = 1;; ++attempt) {
    try {
      DatabaseConnection db(database->ConnectionString());
      return SaveGuildIslands(db, stored);
    } catch (const std::exception& error) {
      // Patience is checked after a failure: one at 19 seconds still gets another attempt, one at
      // 21 ends it. A takeover ends it at once.
      if (watch.Seconds() > flushPatience || database->IsTakenOver())
        return LogError("[DB] SaveGuildIslandTowerStateSync FAILED after ", attempt,
                        " attempts: ", error.what());
      std::this_thread::sleep_for(std::chrono::milliseconds(500));
    }
  }
}
