/*
 * Carries out what guild members order for their island's towers: repair, build, rebuild and
 * upgrade. A handler checks the order against the live island and fills in an Order with price,
 * texts and finish time. Pay then takes the price from the guild and stores the changed towers in
 * one database deal, and only Finish changes the live slots. Frames pass in between, so slots are
 * marked as being paid meanwhile, and Finish checks that the island is still the same guild's
 * conquest. A Refusal thrown on the way becomes the player's answer.
 */
#include <algorithm>
#include <cmath>

#include "engine/clock.h"
#include "engine/numbers.h"
#include "guilds/guild_island_system.h"
#include "guilds/guild_island_tower.h"
#include "guilds/guild_system.h"
#include "guilds/stored_guild.h"
#include "net/net_server.h"
#include "net/record.h"
#include "npc/npc_ship.h"
#include "persistence/database_manager.h"
#include "world/ship_identity.h"

static constexpr double orderInterval = 3;  // seconds
static constexpr char guildChanged[] = "Guild state changed. Try again.";

// What somebody orders for towers of his guild's island, and what it costs.
struct GuildIslandSystem::Order {
  // The client may be gone by the time the payment is settled; SendActionResult then sends
  // nothing.
  Ref<Connection> client;
  int playerId, guildId;
  std::string playerName;
  // Used again after the payment, so the island's state must stay where it is until Finish has
  // run.
  IslandState* island;
  int64_t capturedAtUnix;  // of the island, when this was ordered

  std::vector<uint8_t> slots = {};
  // Of a build, rebuild or upgrade. Without them it is a repair.
  uint8_t targetLevel = 0;
  int64_t finishUnix = 0;
  int64_t gold = 0, pearls = 0;

  std::string answer = {}, logLine = {};
  // What is read instead by members who may not order it, by leaders who are too early, and if the
  // treasury's own words don't fit, when it holds too little.
  const char* refusalOfMembers = nullptr;
  std::string refusalOfEarly = {};
  const char* refusalOfPoor = nullptr;

  bool IsRepair() const { return targetLevel == 0; }
};

// Knows no hours: 75 gives "1m 15s", 3675 gives "61m 15s", and a negative time reads "0s".
static std::string FormatDurationShort(int64_t seconds) {
  if (seconds < 60) return Concat(std::max<int64_t>(seconds, 0), 's');
  return Concat(seconds / 60, "m ", FormatPadded(seconds % 60, 2), 's');
}

static void SendActionResult(const Ref<Connection>& client, bool isDone, const std::string& text) {
  if (client) client->Send(GuildIslandActionResultMessage{isDone, text});
}

void GuildIslandSystem::HandleOrders() {
  // The message type follows from the method's parameter. A Refusal thrown while an order is
  // checked ends here as the answer; one thrown in the database work of Pay reaches Finish through
  // the result.
  const auto handle = [this]<class M>(void (GuildIslandSystem::*order)(Connection&, const M&)) {
    NetServer::Current().Handle<M>(*this, [this, order](Connection& client, const M& message) {
      try {
        (this->*order)(client, message);
      } catch (const Refusal& refusal) {
        SendActionResult(client, false, refusal.what());
      }
    });
  };
  handle(&GuildIslandSystem::RepairTower);
  handle(&GuildIslandSystem::RepairAllTowers);
  handle(&GuildIslandSystem::BuildTower);
  handle(&GuildIslandSystem::UpgradeTower);
}

// Makes the checks that all orders share and notes who ordered what. Needs a connection that has a
// player.
auto GuildIslandSystem::BeginOrder(Connection& client, const std::optional<std::string>& islandId)
    -> Order {
  const auto& player = *client.Player()->Get<ShipIdentity>();
  Cooldown& pause = habits[player.playerId].order;
  // The remaining time is rounded up, so 1.2 seconds read as 2 and the player isn't told to wait
  // 0.
  if (pause.IsRunning())
    throw Refusal(
        Concat("Please wait ", int(std::ceil(pause.Remaining())), "s before next action."));
  // Begun before the other checks, so a refused order costs the pause too.
  pause.Begin(orderInterval);
  if (!isLoaded) throw Refusal("Guild islands are still loading. Try again soon.");
  const int guildId = GuildSystem::GetGuildId(player.playerId);
  if (guildId <= 0) throw Refusal("You are not in a guild.");
  if (islandId.value_or("").empty()) throw Refusal("Invalid island.");
  IslandState* island = Find(*islandId);
  if (!island) throw Refusal("Island not found.");
  if (island->ownerGuildId != guildId) throw Refusal("Your guild does not own this island.");
  if (island->isFalling) throw Refusal(guildChanged);
  return {client, player.playerId, guildId, player.playerName, island, island->capturedAtUnix};
}

// The slot number comes from the client and must be checked before it indexes the island's slots.
static void CheckSlot(uint8_t slot) {
  if (slot >= GuildIslandSystem::MaxTowerSlots) throw Refusal("Invalid tower slot.");
}

void GuildIslandSystem::RepairTower(Connection& client, const GuildIslandRepairMessage& message) {
  Order order = BeginOrder(client, message.islandId);
  CheckSlot(message.slot);
  const Slot& slot = order.island->slots[message.slot];
  const NpcShip* ship = ShipIn(slot);
  if (!ship || ship->isDead) throw Refusal("Tower cannot be repaired right now.");
  if (ship->hp >= ship->maxHp) throw Refusal("Tower is already at full HP.");
  // The second flag covers the time from the order until Finish, when the repair isn't yet marked
  // as running; without it a second order would be paid as well.
  if (slot.isRepairing || slot.isRepairBeingPaid) throw Refusal("Tower is already repairing.");
  // Hit at 1000 with a delay of 30, a tower asked for at 1010 has 20 seconds to wait; from 1030 on
  // it may be repaired.
  const int64_t wait = slot.lastDamageUnix + repairDelayAfterDamage - UtcSeconds();
  if (wait > 0) throw Refusal(Concat("You can repair this tower in ", wait, "s."));

  order.slots = {message.slot};
  order.gold = repairCostPerTowerGold;
  order.refusalOfPoor = "Not enough guild gold for repair.";
  order.answer =
      Concat("Repair started for T", message.slot + 1, " (-", FormatGrouped(order.gold), " gold).");
  Start(Pay(std::move(order)));
}

void GuildIslandSystem::RepairAllTowers(Connection& client,
                                        const GuildIslandRepairAllMessage& message) {
  Order order = BeginOrder(client, message.islandId);
  const int64_t now = UtcSeconds();
  for (uint8_t number = 0; number < MaxTowerSlots; ++number) {
    const Slot& slot = order.island->slots[number];
    // The conditions of RepairTower, but a tower that fails one is passed over instead of refusing
    // the whole order. IsAfloat has to come first, because the ship is used without a check after
    // it.
    if (IsAfloat(slot) && ShipIn(slot)->hp < ShipIn(slot)->maxHp && !slot.isRepairing &&
        !slot.isRepairBeingPaid && now - slot.lastDamageUnix >= repairDelayAfterDamage)
      order.slots.push_back(number);
  }
  if (order.slots.empty()) throw Refusal("No eligible towers to repair yet.");

  // Only the towers picked above are paid for: three at 500 gold cost 1500.
  order.gold = int64_t(order.slots.size()) * repairCostPerTowerGold;
  order.refusalOfPoor = "Not enough guild gold for repair all.";
  order.answer = Concat("Repair all started (", order.slots.size(), " towers, -",
                        FormatGrouped(order.gold), " gold).");
  Start(Pay(std::move(order)));
}

void GuildIslandSystem::BuildTower(Connection& client,
                                   const GuildIslandBuildTowerMessage& message) {
  Order order = BeginOrder(client, message.islandId);
  CheckSlot(message.slot);
  Slot& slot = order.island->slots[message.slot];
  if (slot.isUpgrading || slot.isWorkBeingPaid)
    throw Refusal("This tower slot is already in progress.");
  // Level 0 means nothing was ever built here. A sunk tower keeps its level, which tells a rebuild
  // from a build.
  const bool isNew = slot.level == 0;
  if (!order.island->spawner) throw Refusal("Spawner not ready. Try again.");
  if (!isNew && IsAfloat(slot)) throw Refusal("This tower cannot be built right now.");

  const int64_t now = UtcSeconds();
  if (!isNew) {
    // With no known time of damage, the rebuild delay starts with this order. The time goes into
    // the live slot, so it stays even though the order itself is refused as too early.
    if (slot.lastDamageUnix <= 0) slot.lastDamageUnix = now;
    const int64_t wait = slot.lastDamageUnix + rebuildDelayAfterKill - now;
    // Not thrown here but kept for Pay, which looks at the member's role first: someone who may
    // not build at all reads that, not how long to wait.
    if (wait > 0)
      order.refusalOfEarly =
          Concat("You have to wait ", FormatDurationShort(wait), ", to rebuild this tower!");
  }
  order.slots = {message.slot};
  order.gold = buildExtraTowerGoldCost;
  order.refusalOfMembers = "Only Leader/Co-Leader can build towers.";
  // A new tower starts at level 1, from level 0; a rebuilt one comes back at the level it had.
  order.targetLevel = std::clamp<uint8_t>(slot.level, 1, 3);
  order.finishUnix = now + int64_t(buildExtraTowerSeconds);
  const std::string name = AsWritten(order.playerName), tower = AsWritten(Concat(message.slot + 1)),
                    island = AsWritten(order.island->islandId), gold = FormatGrouped(order.gold);
  order.answer = Concat(isNew ? "Build" : "Rebuild", " started for T", message.slot + 1, " (-",
                        gold, " gold).");
  order.logLine = Concat(name, " started building tower T", tower, " on island ", island, '.');
  if (!isNew) {
    order.answer += Concat(" Ready in ", FormatDurationShort(int64_t(buildExtraTowerSeconds)), '.');
    order.logLine = Concat(name, " started rebuilding tower T", tower, " on island ", island, " (-",
                           AsWritten(gold), " gold).");
  }
  Start(Pay(std::move(order)));
}

void GuildIslandSystem::UpgradeTower(Connection& client, const GuildIslandUpgradeMessage& message) {
  Order order = BeginOrder(client, message.islandId);
  CheckSlot(message.slot);
  const Slot& slot = order.island->slots[message.slot];
  const int target = message.targetLevel;
  if (slot.level == 0) throw Refusal("Empty slot cannot be upgraded.");
  if (target != 2 && target != 3) throw Refusal("Invalid target level.");
  if (slot.level >= target) throw Refusal("Tower is already at this level or higher.");
  if (slot.isUpgrading || slot.isWorkBeingPaid) throw Refusal("Tower is already upgrading.");
  if (!IsAfloat(slot)) throw Refusal("Tower cannot be upgraded right now.");

  float seconds = 0;
  // Levels can't be skipped for free: from 1 to 3 both steps are paid and their times added, from
  // 2 to 3 only the last.
  if (slot.level < 2) {
    order.pearls += level2UpgradePearlsCost;
    seconds += level2UpgradeSeconds;
  }
  if (target == 3) {
    order.pearls += level3UpgradePearlsCost;
    seconds += level3UpgradeSeconds;
  }
  order.slots = {message.slot};
  order.refusalOfMembers = "Only Leader/Co-Leader can upgrade towers.";
  order.targetLevel = message.targetLevel;
  // Counted from the order, so the time the payment takes is part of the work.
  order.finishUnix = UtcSeconds() + int64_t(seconds);
  order.answer = Concat("Upgrade started for T", message.slot + 1, " -> L", target, " (-",
                        FormatGrouped(order.pearls), " pearls).");
  order.logLine = Concat(AsWritten(order.playerName), " started tower upgrade T",
                         AsWritten(Concat(message.slot + 1)), " -> L", AsWritten(Concat(target)),
                         " on island ", AsWritten(order.island->islandId), '.');
  Start(Pay(std::move(order)));
}

// Used twice for an order: in Pay on the copies that go to the database, and in Finish on the live
// slots once these are stored.
void GuildIslandSystem::Apply(const Order& order, StoredTower& tower) {
  if (order.IsRepair()) {
    tower.isRepairing = true;
    tower.repairStartedUnix = UtcSeconds();
    return;
  }
  tower.isUpgrading = true;
  tower.upgradeTargetLevel = order.targetLevel;
  tower.upgradeFinishUnix = order.finishUnix;
}

// Calls come in pairs, true in Pay and false in Finish. Orders for different slots of an island
// may overlap, hence a count for the island beside the flags of the slots.
void GuildIslandSystem::SetBeingPaid(const Order& order, bool isBeingPaid) {
  order.island->payments += isBeingPaid ? 1 : -1;
  for (uint8_t number : order.slots) {
    Slot& slot = order.island->slots[number];
    (order.IsRepair() ? slot.isRepairBeingPaid : slot.isWorkBeingPaid) = isBeingPaid;
  }
}

// Takes the order by value, since it has to outlive the handler that made it.
Routine GuildIslandSystem::Pay(Order order) {
  IslandState& island = *order.island;
  // Marked before the wait, so that an order arriving in the meantime finds the slot taken.
  SetBeingPaid(order, true);
  while (island.isBeingSaved) co_await NextFrame{};

  // Copied only after the wait, so that the rows build on the slots as they are once the running
  // save is over. The live slots stay unchanged until the deal has succeeded.
  std::vector<GuildIslandTowerStateRow> rows;
  for (uint8_t slot : order.slots) {
    rows.push_back({island.islandId, slot, island.slots[slot]});
    Apply(order, rows.back().tower);
  }
  const auto work = [=](Deal& deal) {
    StoredGuild guild(deal.db, order.guildId);
    // Asked of the stored guild, because the player may have left it since BeginOrder. These
    // refusals all come before anything is paid or saved.
    if (guild.RoleOf(order.playerId) == StoredGuild::None) throw Refusal(guildChanged);
    if (order.refusalOfMembers && !guild.IsManagedBy(order.playerId))
      throw Refusal(order.refusalOfMembers);
    if (!order.refusalOfEarly.empty()) throw Refusal(order.refusalOfEarly);
    if (order.refusalOfPoor && guild.Gold() < order.gold) throw Refusal(order.refusalOfPoor);
    if (order.gold) guild.PayGold(order.gold);
    if (order.pearls) guild.PayPearls(order.pearls);
    SaveGuildIslandTowerStates(deal.db, rows);
  };
  database->Settle("Guild island", {{order.playerId, {}}}, work,
                   [this, order](const DealResult<>& result) { Finish(order, result); });
}

// The island may have fallen since the order.
void GuildIslandSystem::Finish(const Order& order, const DealResult<>& result) {
  IslandState& island = *order.island;
  // Comes before every return, or a failed payment would leave the slots blocked.
  SetBeingPaid(order, false);
  if (!result)
    return SendActionResult(order.client, false, result.RefusalOr("Database not available."));
  // The time of capture matters as well as the owner: a guild that lost the island and took it
  // back meanwhile owns it again, but the towers it paid for are gone.
  if (island.isFalling || island.ownerGuildId != order.guildId ||
      island.capturedAtUnix != order.capturedAtUnix) {
    // The deal went through, so the price has left the treasury and exactly that amount goes back
    // in a deal of its own.
    database->Settle(
        "Guild island refund", {{order.playerId, {}}},
        [guildId = order.guildId, gold = order.gold, pearls = order.pearls](Deal& deal) {
          StoredGuild(deal.db, guildId).Receive(gold, pearls);
        },
        [](const DealResult<>&) {});
    return SendActionResult(order.client, false, guildChanged);
  }
  for (uint8_t slot : order.slots) Apply(order, island.slots[slot]);
  MarkChanged(island);
  // The owners' watchers see the new state at once, ahead of the answer to the one who ordered.
  SendSnapshots([&](int guildId) { return guildId == island.ownerGuildId; });
  SendActionResult(order.client, true, order.answer);
  if (!order.logLine.empty()) GuildSystem::AddGuildLogEntry(order.guildId, order.logLine);
}
