/*
 * Compares each player's ship, purse and health with what was recorded at the last look at him.
 * OnUpdate() goes through the connections in batches, and Check() gathers a Look and passes it to
 * the tests for voyage, money and health. They excuse what the game has stamped, count violations
 * in the player's Record, take back unexplained gains and let Punish() decide whether he has to
 * go. After a kick Check() stops at once. Records live from a player's first look until his
 * connection closes.
 */
#include "admin/anti_cheat_system.h"

#include <algorithm>

#include "admin/suspicious_activity_logger.h"
#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "combat/speed_boost_ability.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "persistence/player_snapshot.h"
#include "player/player_currency.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

static const Registered<AntiCheatSystem> registered;

static constexpr double graceAfterLoading = 5;

// All that one check needs, gathered once. It holds references into the player's components and
// his Record, so it must not outlive Check().
struct AntiCheatSystem::Look {
  Connection& player;
  Record& last;
  double now;
  ShipRouteMove& ship;
  PlayerCurrency& purse;
  PlayerHealth& health;
  Vec3 position;
  float pace;  // cells a second, the fastest since the last look

  // The game did it a moment ago, or since the last look, however long ago that is.
  bool IsExcused(double stamp, double seconds) const {
    return IsExcused(stamp, seconds, last.time);
  }
  bool IsExcused(double stamp, double seconds, double lastLook) const {
    // The second half matters when looks are far apart. With the last look at 100, now 110 and a
    // teleport at 104, the stamp is 6 s old, too old for a limit of 3, yet it explains the change
    // since 100.
    return now - stamp < seconds || stamp >= lastLook;
  }
};

void AntiCheatSystem::Fields(FieldVisitor& field) {
  field("maxSpeedCellsPerSecond", maxSpeedCellsPerSecond);
  field("maxDistancePerFrame", maxDistancePerFrame);
  field("teleportMinDistance", teleportMinDistance);
  field("maxGoldPerSecond", maxGoldPerSecond);
  field("maxPearlsPerSecond", maxPearlsPerSecond);
  field("maxExpPerSecond", maxExpPerSecond);
  field("healthViolationsBeforeKick", healthViolationsBeforeKick);
  field("speedViolationsBeforeKick", speedViolationsBeforeKick);
  field("teleportViolationsBeforeKick", teleportViolationsBeforeKick);
  field("goldViolationsBeforeKick", goldViolationsBeforeKick);
  field("pearlViolationsBeforeKick", pearlViolationsBeforeKick);
  field("expViolationsBeforeKick", expViolationsBeforeKick);
  field("autoKickEnabled", autoKickEnabled);
  field("autoLogEnabled", autoLogEnabled);
  field("playersPerFrame", playersPerFrame);
  field("checkIntervalSec", checkIntervalSec);
  field("violationDecayTime", violationDecayTime);
}

void AntiCheatSystem::OnStart() {
  // Without this the record of everyone who ever played would stay in memory.
  NetServer::Current().connectionClosed.Add(
      *this, [this](Connection& player) { records.erase(player.id); });
}

void AntiCheatSystem::OnUpdate() {
  if (!IsServerActive() || (checkIntervalSec > 0 && !batches.TryBegin(checkIntervalSec))) return;
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  // A new round begins with a fresh list of connections. Whoever joins during a round is looked at
  // in the next. Entries may lose their connection before their turn, hence the tests in the loop.
  if (next >= turns.size()) {
    next = 0;
    turns.clear();
    NetServer::Current().ForEachConnection([&](Connection& player) { turns.push_back(player); });
  }
  // At least one player has a turn even if the setting is zero or less. With 45 connections and 20
  // a turn, a round takes 20, 20 and 5.
  const size_t end = std::min(next + size_t(std::max(playersPerFrame, 1)), turns.size());
  for (; next < end; ++next)
    if (turns[next] && turns[next]->IsOpen() && turns[next]->Player()) Check(*turns[next]);
  if (sample)
    ServerSpikeDiagnostics::RecordSample("AntiCheat.Update", sample,
                                         Concat("connections=", turns.size()), int(turns.size()));
}

void AntiCheatSystem::Check(Connection& player) {
  const NetIdentity& object = *player.Player();
  auto* ship = object.Get<ShipRouteMove>();
  auto* purse = object.Get<PlayerCurrency>();
  auto* health = object.Get<PlayerHealth>();
  // While a player is dead his record stands still, so a respawn is still newer than the last look
  // when he is checked again.
  if (!ship || !purse || !health || health->isDead) return;

  // Creates an empty record at the first look, which time == 0 marks below.
  Record& last = records[player.id];
  const double now = GetWorld().time;
  Look look{player,
            last,
            now,
            *ship,
            *purse,
            *health,
            object.GetObject().Position(),
            ship->TakeFastestPace()};
  const std::string& mapId = object.Get<MapZoneManager>()->currentMapId;
  // The moment at which a change was noticed, not when it happened. The voyage test reads it, so
  // it is set before.
  if (ship->netMoving != last.wasMoving) last.moveChange = now;

  if (last.time == 0 || !HasItsStoredState(object.GetObject()))
    last.graceEnd = now + graceAfterLoading;
  // As long as the stored state is not there, graceEnd moves along, so the grace lasts five
  // seconds beyond loading. Meanwhile each look takes the purse and health as the new starting
  // point, or the loaded amounts would count as gains.
  if (now < last.graceEnd) {
    last.gold = purse->gold;
    last.pearls = purse->pearls;
    last.exp = purse->exp;
    last.hp = health->hp;
    last.moneyTime = now;
  } else {
    Decay(last);
    // Positions on two maps can't be compared, so a change of map skips the voyage test.
    if (mapId == last.mapId && !IsHonestVoyage(look)) return;
    if (!IsHonestMoney(look) || !IsHonestHealth(look)) return;
  }
  last.pace = look.pace;
  last.wasMoving = ship->netMoving;
  last.position = look.position;
  last.mapId = mapId;
  last.time = now;
}

void AntiCheatSystem::Decay(Record& record) {
  // Takes one off each count per violationDecayTime, so rare false alarms don't add up to a kick.
  // Zero or less keeps the counts for good.
  if (violationDecayTime <= 0 || !record.decay.TryBegin(violationDecayTime)) return;
  for (int* count : {&record.speedViolations, &record.teleportViolations, &record.healthViolations,
                     &record.goldViolations, &record.pearlViolations, &record.expViolations})
    *count = std::max(*count - 1, 0);
}

// A ship may not be farther than it can have sailed, and one that rests may not jump.
bool AntiCheatSystem::IsHonestVoyage(Look& look) {
  Record& last = look.last;
  const float distance = (look.position - last.position).Length();
  // Short ways are not judged at all, whatever the speed.
  if (distance <= teleportMinDistance) return true;
  const auto* boost = look.ship.Get<SpeedBoostAbility>();
  // A boost excuses the voyage while it is active and for 6 s from its activation, a teleport by
  // the game for 3 s.
  if ((boost && boost->isBoostActive) ||
      look.IsExcused(look.purse.lastSpeedBoostActivationTime, 6) ||
      look.IsExcused(look.purse.lastLegitimateTeleportTime, 3))
    return true;

  const double passed = look.now - last.time;
  const bool isMoving = look.ship.netMoving, hasChanged = look.now - last.moveChange < 0.25;
  const auto* grid = GetWorld().FindFirst<Grid>();
  const float cell = grid ? std::max(grid->width, grid->height) : 1;  // the longest step
  // It ends a cell at the pace at which it entered it.
  const float maxSpeed = (isMoving ? 1.55f : 1.4f) * cell * std::max(look.pace, last.pace);
  // With cells of 1 and a pace of 4 a moving ship may do 6.2 a second. 20 units in 2 s are 10 a
  // second and count, unless the ship started or stopped within the last quarter of a second.
  const float speed = distance / float(passed);
  if (speed > maxSpeed && !hasChanged) {
    ++last.speedViolations;
    if (autoLogEnabled)
      SuspiciousActivityLogger::LogSpeedHack(look.ship.playerName, look.ship.playerId, speed,
                                             maxSpeed, last.speedViolations);
    // A setting below 3 counts as 3, so one or two violations of speed never lead to a kick.
    if (Punish(look, last.speedViolations, std::max(speedViolationsBeforeKick, 3),
               "Speed hack detected"))
      return false;
  }

  // The largest of three limits. For 2 s at a maxSpeed of 6.2 the last one is 18.6. For a ship at
  // rest with no pace it is 0, and one of the other two holds.
  const float maxDistance = std::max({maxDistancePerFrame, cell, float(passed) * maxSpeed * 1.5f});
  // A ship may have sailed and stopped between two looks, so a change since about the last look
  // counts as sailing too.
  const bool hasSailed =
      isMoving || last.wasMoving || look.now - last.moveChange < std::max(passed + 0.5, 0.25);
  if (distance <= maxDistance || hasSailed) return true;
  ++last.teleportViolations;
  if (autoLogEnabled)
    SuspiciousActivityLogger::LogTeleport(look.ship.playerName, look.ship.playerId, distance,
                                          maxDistance, last.teleportViolations);
  return !Punish(look, last.teleportViolations, teleportViolationsBeforeKick,
                 "Teleport hack detected");
}

// Whatever fills a purse stamps it. What is there without a stamp goes.
bool AntiCheatSystem::IsHonestMoney(Look& look) {
  Record& last = look.last;
  // Looks come more often than the limits, which are meant per second, can be applied. The amounts
  // recorded before stay until a second has passed.
  if (look.now - last.moneyTime < 1) return true;
  // Measured from the last test of money and not from the last look, since looks in between may
  // have skipped this test.
  const auto isStamped = [&](double stamp) { return look.IsExcused(stamp, 2, last.moneyTime); };
  const bool isRewarded = isStamped(look.purse.lastLegitimateRewardTime);
  // References into the purse and the record let one loop judge and correct all three amounts.
  // Experience has a stamp of its own besides the one for rewards.
  const struct {
    Synced<int>& amount;
    int& before;
    int& violations;
    int maxGain, mostViolations;
    bool isExcused;
    decltype(&SuspiciousActivityLogger::LogGoldManipulation) log;
    const char* reason;
  } rules[] = {
      {look.purse.gold, last.gold, last.goldViolations, maxGoldPerSecond, goldViolationsBeforeKick,
       isRewarded, SuspiciousActivityLogger::LogGoldManipulation, "Gold manipulation detected"},
      {look.purse.pearls, last.pearls, last.pearlViolations, maxPearlsPerSecond,
       pearlViolationsBeforeKick, isRewarded, SuspiciousActivityLogger::LogPearlManipulation,
       "Pearl manipulation detected"},
      {look.purse.exp, last.exp, last.expViolations, maxExpPerSecond, expViolationsBeforeKick,
       isRewarded || isStamped(look.purse.lastLegitimateExpTime),
       SuspiciousActivityLogger::LogExpManipulation, "EXP manipulation detected"},
  };
  for (const auto& rule : rules) {
    // Reckoned in 64 bits, because the difference of two ints may not fit into one. For the log it
    // is cut to INT_MAX.
    const int64_t gain = int64_t(rule.amount) - rule.before;
    if (gain > rule.maxGain && !rule.isExcused) {
      ++rule.violations;
      if (autoLogEnabled)
        rule.log(look.ship.playerName, look.ship.playerId, int(std::min<int64_t>(gain, INT_MAX)),
                 rule.maxGain, rule.violations);
      // The gain is taken back even if the player stays. With 500 before, 90,000 now, a limit of
      // 10,000 and no stamp, he has 500 again.
      rule.amount = rule.before;
      MarkDirty(look.ship.GetObject());
      if (Punish(look, rule.violations, rule.mostViolations, rule.reason)) return false;
    }
    // Excused and small gains, and losses too, become the new starting point, so each gain is
    // judged once.
    rule.before = rule.amount;
  }
  last.moneyTime = look.now;
  return true;
}

bool AntiCheatSystem::IsHonestHealth(Look& look) {
  // Here a limit below 1 switches the whole test off, the taking back included.
  if (healthViolationsBeforeKick < 1) return true;
  Record& last = look.last;
  PlayerHealth& health = look.health;
  const int gain = health.hp - last.hp;
  const auto* repair = health.Get<ShipRepairSystem>();
  const bool isMended =
      (repair && (repair->isRepairing || look.IsExcused(repair->lastRepairHealTime, 5))) ||
      look.IsExcused(health.lastRespawnTime, 5) || look.IsExcused(health.lastLegitimateHealTime, 5);
  // Up to a hundredth of the maximum passes: with maxHp 5000 a gain of 40 does, and one of 60
  // counts. After a record of no health at all nothing is judged.
  if (last.hp >= 1 && !isMended && float(gain) > float(health.maxHp) * 0.01f) {
    ++last.healthViolations;
    if (autoLogEnabled)
      SuspiciousActivityLogger::LogHealthHack(look.ship.playerName, look.ship.playerId, gain,
                                              last.healthViolations);
    // Put back before the record is written below, so the refused health doesn't become the next
    // starting point.
    health.hp = last.hp;
    if (Punish(look, last.healthViolations, healthViolationsBeforeKick, "Health hack detected"))
      return false;
  }
  last.hp = health.hp;
  return true;
}

// True if the player has to go.
bool AntiCheatSystem::Punish(Look& look, int violations, int most, const char* reason) {
  // Without autoKickEnabled violations are still counted, logged and taken back, but nobody has to
  // go. With a limit of 5 the fifth one does it.
  if (!autoKickEnabled || violations < most) return false;
  const std::string& name = look.ship.playerName;
  SuspiciousActivityLogger::LogKick(name, look.ship.playerId, reason);
  Log("KICKED: ", name, " (ID:", look.ship.playerId, ") - ", reason);
  look.player.Close(Kicked);
  return true;
}
