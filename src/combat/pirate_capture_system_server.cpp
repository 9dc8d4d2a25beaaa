/*
 * Carries out a boarding on the server. AttemptCapture finds a victim, compares the strength of
 * both crews, uses up their equipment and hands over to Capture or FailToCapture, which remove the
 * fallen pirates and tell both players. The gold moves through a database deal, so the news of a
 * theft waits for its result. Counts and powers must be read before the crews are reduced, since
 * the later steps change them in place.
 */
#include <algorithm>
#include <unordered_map>

#include "combat/pirate_capture_system.h"
#include "combat/player_health.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "persistence/database_manager.h"
#include "player/player_currency.h"
#include "player/player_inventory.h"
#include "rankings/player_records.h"
#include "world/ship_identity.h"

static constexpr double pauseBetweenAttempts = 2;
static constexpr float stolenShare = 0.1f;

// When each player was last boarded, by player.
static const PerWorld<std::unordered_map<int, float>> captures;

// Restores the time from the map that Capture fills, as the synced field begins anew with each
// ship object. A player who is not in the map keeps the initial value.
void PirateCaptureSystem::ProtectAsBefore(int playerId) {
  if (const auto found = captures->find(playerId); found != captures->end())
    lastCapturedTime = found->second;
}

static std::string NameOf(const Component& ship) {
  return AsWritten(ship.Get<ShipIdentity>()->playerName);
}
static std::string Amount(int gold) { return AsWritten(FormatGrouped(gold)); }
static std::string Count(int pirates) { return AsWritten(std::to_string(pirates)); }

static void LoseAllPirates(PlayerInventory& crew) {
  crew.equippedPirates = 0;
  crew.equippedPiratesLevel2 = 0;
}

// Those of level 2 fall first. One of them falls for a last single point, too.
static void LosePirates(PlayerInventory& crew, int power) {
  // A pirate of level 2 absorbs two points. Power 5 against 2 of them and 4 simple ones takes both
  // strong ones and 1 simple one.
  const int strong = std::min(+crew.equippedPiratesLevel2, power / 2);
  crew.equippedPiratesLevel2 -= strong;
  power -= 2 * strong;
  const int simple = std::min(+crew.equippedPirates, power);
  crew.equippedPirates -= simple;
  // At most one point can be left while strong pirates remain. Power 5 against 3 strong ones and
  // no simple ones takes 2, and the last point takes the third.
  if (power > simple && crew.equippedPiratesLevel2 > 0) crew.equippedPiratesLevel2 -= 1;
}

void PirateCaptureSystem::AttemptCapture() {
  // Begins the pause before any other check, so failed attempts are limited too.
  if (!attempt.TryBegin(pauseBetweenAttempts)) return;
  auto& crew = *Get<PlayerInventory>();
  if (Get<PlayerHealth>()->isDead) return TargetCaptureNotify("You can't capture while dead!");
  if (crew.EquippedPirateCount() < 1) {
    if (crew.storagePirates + crew.storagePiratesLevel2 > 0)
      TargetCaptureNotify("Take them aboard: Crew.");
    return TargetCaptureNotify("No pirates! Buy from Market.");  // the newest stands on top
  }
  PirateCaptureSystem* victim = FindVictim(false);
  // The second search only chooses the message: it tells whether a protected ship would have been
  // in reach.
  if (!victim)
    return TargetCaptureNotify(FindVictim(true)
                                   ? "This player is protected because they were captured before."
                                   : "No valid target nearby!");

  auto& defenders = *victim->Get<PlayerInventory>();
  // Must be worked out before the equipment is cleared below, which the bonuses come from. A tie
  // is not enough: 6 and a bonus of 2 against 8 fails.
  const bool isStronger = crew.EquippedPiratePower() + crew.GetTotalBoardingBonus() >
                          defenders.EquippedPiratePower() + defenders.GetTotalBoardingProtection();
  crew.ClearAllCrewEquip();
  defenders.ClearAllCrewEquip();
  // A ship without pirates is captured whatever its protection bonus.
  if (isStronger || defenders.EquippedPirateCount() == 0)
    Capture(*victim);
  else
    FailToCapture(*victim);
  MarkDirty(GetObject());
  MarkDirty(victim->GetObject());
}

void PirateCaptureSystem::Capture(PirateCaptureSystem& victim) {
  auto& defenders = *victim.Get<PlayerInventory>();
  // Counted before LoseAllPirates sets the crew to zero.
  const int fallen = defenders.EquippedPirateCount();
  // The boarders pay with as much power as the defenders had, without the bonuses on either side.
  LosePirates(*Get<PlayerInventory>(), defenders.EquippedPiratePower());
  LoseAllPirates(defenders);

  const int playerId = ShipIdentity::PlayerIdOf(*this);
  const int victimId = ShipIdentity::PlayerIdOf(victim);
  // Written to both places: the field serves the search now, the map serves ProtectAsBefore after
  // a new login. The protection holds even if there is no gold to take.
  victim.lastCapturedTime = (*captures)[victimId] = float(NetworkTime());
  IncrementBoardingCountAsync(playerId, 1);

  // The fraction is cut off: 1234 gold gives 123, and 9 gives 0.
  const int gold = int(float(victim.Get<PlayerCurrency>()->gold) * stolenShare);
  auto* database = GetWorld().FindFirst<DatabaseManager>();
  if (gold < 1 || !database) return TellOfCapture(victim, 0, 0);
  // The answer may come after either ship is gone, so the callback holds references and checks
  // both. If the deal fails, the players are told of a capture without gold.
  database->Settle(
      "Boarding", {{playerId, {}}, {victimId, {.gold = gold}}},
      [=](Deal& deal) { deal.Give(playerId, {.gold = gold}); },
      [=, ship = Ref(*this), victim = Ref(victim)](const DealResult<>& result) {
        if (ship && victim) ship->TellOfCapture(*victim, result ? gold : 0, fallen);
      });
}

void PirateCaptureSystem::TellOfCapture(PirateCaptureSystem& victim, int gold, int fallen) const {
  const std::string name = NameOf(*this), victimName = NameOf(victim);
  // No gold is tested first, so that message never mentions the fallen.
  if (gold == 0) {
    TargetCaptureNotify(Concat("Captured ", victimName, " but no gold to steal."));
    victim.TargetCaptureNotify(Concat(name, " captured your ship!"));
  } else if (fallen == 0) {
    TargetCaptureNotify(Concat("You've stolen ", Amount(gold), " Gold from ", victimName, "."));
    victim.TargetCaptureNotify(Concat(name, " stole ", Amount(gold), " Gold from you!"));
  } else {
    TargetCaptureNotify(Concat("You've stolen ", Amount(gold), " Gold from ", victimName, ". Lost ",
                               Count(fallen), " pirates in battle."));
    victim.TargetCaptureNotify(Concat(name, " captured your ship! Lost ", Amount(gold),
                                      " Gold and ", Count(fallen), " pirates."));
  }
}

void PirateCaptureSystem::FailToCapture(PirateCaptureSystem& victim) {
  auto &crew = *Get<PlayerInventory>(), &defenders = *victim.Get<PlayerInventory>();
  const int attackers = crew.EquippedPirateCount(),
            fallen = std::min(attackers, defenders.EquippedPirateCount());
  // The bonuses can save a weaker crew, hence the smaller of the two powers. 8 against 5 with a
  // protection of 4 fails, and the defenders lose 5 points, not 8. The boarders' power must be
  // read before LoseAllPirates.
  LosePirates(defenders, std::min(crew.EquippedPiratePower(), defenders.EquippedPiratePower()));
  LoseAllPirates(crew);
  TargetCaptureNotify(Concat("Capture failed, you don't have enough pirates to capture ",
                             NameOf(victim), ". You lost all ", Count(attackers), " pirates."));
  victim.TargetCaptureNotify(Concat(NameOf(*this), " tried to capture you but failed! You lost ",
                                    Count(fallen),
                                    " pirates. Remaining: ", Count(defenders.equippedPirates)));
}
