/*
 * An order for a known level, or for 0, starts a routine that waits until the ship is at rest,
 * runs Equip or Wear and sends the text that it returns to the owner. There ShowResult keeps the
 * text for three seconds. The checks for ownership come after the wait, so they go by what the
 * player owns then.
 */
#include "player/elite_ui.h"

#include <algorithm>

#include "combat/player_health.h"
#include "engine/text.h"
#include "engine/world.h"
#include "persistence/player_snapshot.h"
#include "player/come_to_rest.h"
#include "player/player_elite.h"
#include "world/ship_route_move.h"

static const Registered<EliteUI> registered;

static constexpr double statusLifetime = 3;

void EliteUI::ChangeElite(Change change, int level) {
  if (level == 0 || EliteDef::Get(level)) Start(ChangeAtRest(change, level));
}

Routine EliteUI::ChangeAtRest(Change change, int level) {
  co_await ComeToRest(*Get<ShipRouteMove>());
  TargetEliteResult((this->*change)(level));
  MarkDirty(GetObject());
}

std::string EliteUI::Equip(int level) {
  auto& elite = *Get<PlayerElite>();
  const EliteDef* def = EliteDef::Get(level);
  // Refused here, because SetEquippedElite would put a design on as the look instead.
  if (def && def->IsDesignOnly()) return "Kjo eshte vetem dizejn, nuk ka stats!";
  if (def && !elite.OwnsElite(level)) return "Nuk e ke blere kete elite!";
  elite.SetEquippedElite(level);
  auto& health = *Get<PlayerHealth>();
  health.hp = std::max(+health.hp, 1);
  // Without a definition only level 0 gets this far, since ChangeElite turns other unknown levels
  // away.
  return def ? Concat("Zgjedhe ", def->displayName, " per stats!") : "Elite u ndryshua.";
}

std::string EliteUI::Wear(int level) {
  auto& elite = *Get<PlayerElite>();
  const EliteDef* def = EliteDef::Get(level);
  if (def && !elite.OwnsElite(level)) return "Nuk e ke blere kete dizejn!";
  elite.SetWornElite(level);
  return def ? Concat("Veshe dizenjin ", def->displayName, "!") : "Dizenja u ndryshua.";
}

void EliteUI::ShowResult(std::string message) {
  status = std::move(message);
  statusTime.Begin(statusLifetime);
}

const std::string& EliteUI::StatusMessage() const {
  // A reference is returned, so the empty answer must outlive the call.
  static const std::string none;
  return statusTime.IsRunning() ? status : none;
}

Sprite EliteUI::GetEliteIcon(int level) {
  const EliteDef* def = EliteDef::Get(level);
  return def ? def->LoadSprite() : Sprite();
}
