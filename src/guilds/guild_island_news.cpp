/*
 * Tells clients how the guild islands stand. Watching members get detailed snapshots of their own
 * guild's islands, the ownership map goes to whoever asks for it, and attack toasts go to the
 * owning guild's players. Subscribing puts a connection on a list, which later snapshots walk,
 * looking up the guild afresh each time. Cooldowns per player or connection limit how often a
 * client gets an answer or a toast.
 */
#include <algorithm>

#include "guilds/guild_island_system.h"
#include "guilds/guild_island_tower.h"
#include "guilds/guild_system.h"
#include "net/net_server.h"
#include "net/record.h"
#include "npc/npc_ship.h"
#include "world/ship_identity.h"

static constexpr double questionInterval = 1, snapshotInterval = 0.5;  // seconds

// 0 stands for a connection that has no player yet.
static int PlayerIdOf(const Connection& client) {
  return client.Player() ? ShipIdentity::PlayerIdOf(*client.Player()) : 0;
}

void GuildIslandSystem::HandleSubscriptions() {
  NetServer& net = NetServer::Current();
  net.Handle<GuildIslandSubscribeMessage>(*this, [this](Connection& client, const auto& message) {
    Subscribe(client, message.subscribe);
  });
  net.Handle<GuildIslandSetNotifyMessage>(*this, [this](Connection& client, const auto& message) {
    Habits& player = habits[PlayerIdOf(client)];
    // A change that comes within a second of the last one is dropped, and the earlier choice
    // stays.
    if (player.question.TryBegin(questionInterval)) player.notifyOnAttack = message.notifyOnAttack;
  });
  net.Handle<GuildIslandRequestOwnershipMessage>(
      *this,
      [this](Connection& client, const auto&) {
        // This cooldown hangs on the connection, not on the player's habits: clients without a
        // player all have the id 0 and would block one another.
        if (client.cooldowns["islands.owners"].TryBegin(questionInterval))
          client.Send(OwnershipMap());
      },
      MessageAccess::Anyone);  // the world map may be looked at early
}

void GuildIslandSystem::Subscribe(Connection& client, bool isWatching) {
  // Removes closed connections and this client's own entry, so that subscribing twice leaves one
  // entry and unsubscribing needs nothing more.
  std::erase_if(subscribers, [&](const auto& other) { return !other || other == &client; });
  if (!isWatching) return;
  const int playerId = PlayerIdOf(client), guildId = GuildSystem::GetGuildId(playerId);
  if (guildId <= 0) return;
  subscribers.push_back(client);
  // Whoever subscribes again within half a second stays on the list but gets no snapshot at once.
  if (habits[playerId].snapshot.TryBegin(snapshotInterval))
    client.Send(BuildSnapshotForGuild(guildId));
}

GuildIslandSnapshotMessage GuildIslandSystem::BuildSnapshotForGuild(int guildId) const {
  GuildIslandSnapshotMessage snapshot{.islands = std::vector<GuildIslandEntry>(),
                                      .repairCostPerTowerGold = repairCostPerTowerGold,
                                      .rebuildDelayAfterKillSeconds = rebuildDelayAfterKill,
                                      .buildExtraTowerGoldCost = buildExtraTowerGoldCost,
                                      .level2UpgradePearlsCost = level2UpgradePearlsCost,
                                      .level3UpgradePearlsCost = level3UpgradePearlsCost,
                                      .level2UpgradeSeconds = level2UpgradeSeconds,
                                      .level3UpgradeSeconds = level3UpgradeSeconds};
  for (const auto& [islandId, island] : states) {
    if (island.ownerGuildId != guildId || island.isFalling) continue;
    std::vector<GuildIslandTowerEntry> towers;
    for (uint8_t number = 0; number < MaxTowerSlots; ++number) {
      const Slot& slot = island.slots[number];
      // An empty slot has level 0 and doesn't count as destroyed; a built one whose tower isn't
      // afloat does. The rebuild time follows from the last damage: hit at 1000 with a delay of
      // 600, it is 1600.
      GuildIslandTowerEntry tower{
          .slot = number,
          .level = slot.level,
          .lastDamageUnix = slot.lastDamageUnix,
          .destroyed = slot.level > 0 && !IsAfloat(slot),
          .rebuildAvailableUnix = slot.lastDamageUnix + rebuildDelayAfterKill,
          .repairing = slot.isRepairing,
          .upgrading = slot.isUpgrading,
          .upgradeTargetLevel = slot.upgradeTargetLevel,
          .upgradeFinishUnix = slot.upgradeFinishUnix};
      if (const NpcShip* ship = ShipIn(slot)) {
        tower.hp = ship->hp;
        tower.maxHp = ship->maxHp;
        tower.minDamage = ship->npcMinDamage;
        tower.maxDamage = ship->npcMaxDamage;
        tower.reloadSeconds = ship->npcAttackCooldown;
        tower.alive = !ship->isDead;
      }
      towers.push_back(tower);
    }
    snapshot.islands->push_back(
        {islandId, island.ownerTag, island.capturedAtUnix, std::move(towers)});
  }
  return snapshot;
}

// Groups the watchers by guild first, so that a snapshot is built once for a guild and not once
// for each member. Someone who has left the guild since subscribing gets none of its news.
void GuildIslandSystem::SendSnapshots(const std::function<bool(int guildId)>& isDue) {
  std::map<int, std::vector<Connection*>> watchers;
  for (const auto& client : subscribers) {
    const int guildId = client ? GuildSystem::GetGuildId(PlayerIdOf(*client)) : 0;
    if (guildId > 0 && isDue(guildId)) watchers[guildId].push_back(client.Get());
  }
  for (const auto& [guildId, members] : watchers)
    NetServer::Current().SendTo(members, BuildSnapshotForGuild(guildId));
}

void GuildIslandSystem::SendDirtySnapshots() {
  std::vector<int> owners;
  // The mark is cleared even if nobody watches. A guild with two changed islands is listed twice,
  // which does no harm: the list is only searched, and one snapshot holds all its islands.
  for (auto& [islandId, island] : states)
    if (std::exchange(island.isDirty, false)) owners.push_back(island.ownerGuildId);
  if (!owners.empty())
    SendSnapshots([&](int guildId) { return std::ranges::count(owners, guildId) > 0; });
}

GuildIslandOwnershipMapMessage GuildIslandSystem::OwnershipMap() const {
  std::vector<GuildIslandOwnershipEntry> entries;
  for (const auto& [islandId, island] : states) entries.push_back({islandId, island.ownerTag});
  return {std::move(entries)};
}

void GuildIslandSystem::SendAttackToast(const IslandState& island) {
  NetServer::Current().ForEachConnection([&](Connection& client) {
    const int playerId = PlayerIdOf(client);
    if (playerId <= 0 || GuildSystem::GetGuildId(playerId) != island.ownerGuildId) return;
    Habits& player = habits[playerId];
    // The pause is at least a second: a setting of 0.2 gives 1, one of 5 gives 5. It runs per
    // player, so attacks on two islands of the guild within it make one toast. With notices turned
    // off it isn't started.
    if (player.notifyOnAttack && player.attackNotice.TryBegin(std::max(attackToastCooldown, 1.f)))
      client.Send(GuildIslandAttackToastMessage{island.islandId});
  });
}
