/*
 * Handles the client's side of rockets and Elmo's Fire. A press in the hotbar picks a target,
 * checks what can be known here and sends one of four commands. The server decides anew and
 * answers with a shot to draw or the remaining cooldown. Both weapons share this path and differ
 * in their cooldown, command and projectile.
 */
#include <algorithm>

#include "client/shell/login_manager.h"
#include "combat/elmo_projectile.h"
#include "combat/fire_control.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "combat/rocket_attack_system.h"
#include "combat/rocket_projectile.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/world.h"
#include "market/rocket_type_def.h"
#include "npc/npc_ship.h"
#include "player/player_inventory.h"
#include "world/map_zone_manager.h"
#include "world/range_helper.h"

static constexpr float leastCooldown = 0.05f;
static constexpr Color fiery{1, 0.4f, 0.15f};

Synced<double>& RocketAttackSystem::EndOfCooldown(std::string_view rocketId) {
  // Any id other than ELMO_ID falls to the rocket's cooldown.
  return rocketId == ELMO_ID ? elmoCooldownEndTime : cooldownEndTime;
}

float RocketAttackSystem::CooldownRemaining(std::string_view rocketId) const {
  const double end = rocketId == ELMO_ID ? elmoCooldownEndTime : cooldownEndTime;
  // An end that has passed gives 0 and not a negative time, so callers need only test for more
  // than 0.
  return float(std::max(end - NetworkTime(), 0.0));
}

// A selected ship goes before one under attack, and a player's before a computer's.
NetIdentity* RocketAttackSystem::ChooseTarget() const {
  // The cannons hold the selection, so rockets have no target of their own and follow theirs.
  const auto& cannons = *Get<NpcClickAttack>();
  if (auto* player = cannons.SelectedPlayer()) return player;
  if (auto* ship = cannons.SelectedNpc()) return ship->Identity();
  if (auto* player = cannons.AttackingPlayer()) return player;
  auto* ship = cannons.AttackingNpc();
  return ship ? ship->Identity() : nullptr;
}

void RocketAttackSystem::ActivateRocketFromHotbar(const std::string& rocketId) {
  const bool isElmo = rocketId == ELMO_ID;
  auto& control = *Get<FireControl>();
  // Only Elmo's Fire is stopped here on these maps, whatever the target. A rocket may still go at
  // a computer's ship there.
  if (isElmo && MapZoneManager::IsPveMapId(Get<MapZoneManager>()->currentMapId))
    return control.Warn("Elmo's Fire is disabled in maps 1-1 and 1-2.");
  if (Get<PlayerHealth>()->isDead) return;
  const char* const sender = isElmo ? "[Elmo] " : "[Rocket] ";
  const float remaining = CooldownRemaining(rocketId);
  NetIdentity* target = ChooseTarget();
  if (!Get<PlayerInventory>()->HasRocket(rocketId))
    return Log(sender, isElmo ? "Nuk ke Elmo's Fire!" : "Nuk ke raketa!");
  if (remaining > 0) return Log(sender, "Cooldown: ", FormatFixed(remaining, 1), "s");
  if (!target) return control.Warn("Select a target first.");
  // The same ellipse test as on the server, which spares a request that would be refused for
  // range.
  if (!RangeHelper::IsInEllipseRange(GetObject().Position(), target->GetObject().Position(),
                                     RocketTypeDef::GetRange(rocketId)))
    return control.Warn(FireControl::outOfRange);

  // The kind of target picks the command, since the server looks for a different component in
  // each.
  const bool isNpc = target->Get<NpcShip>();
  if (isElmo)
    isNpc ? CmdFireElmoAtNpc(*target) : CmdFireElmoAtPlayer(*target);
  else
    isNpc ? CmdFireRocketAtNpc(*target) : CmdFireRocketAtPlayer(*target);
  // Reached only once a command has gone out, so a refused press leaves a running logout alone.
  if (auto* login = GetWorld().FindFirst<LoginManager>()) login->CancelLogout();
}

void RocketAttackSystem::ShowCooldown(std::string rocketId, float remaining) {
  // Sets the end in the client's own copy from the server's answer. With 3 s left it becomes now +
  // 3; with 0.01 s left it becomes now + 0.05.
  EndOfCooldown(rocketId) = NetworkTime() + std::max(remaining, leastCooldown);
}

// Whatever is no NpcShip must have a MapZoneManager, which is used without a test.
static const std::string& MapOf(const NetIdentity& target) {
  const auto* npc = target.Get<NpcShip>();
  return npc ? npc->mapId : target.Get<MapZoneManager>()->currentMapId;
}

bool RocketAttackSystem::IsShownHere(const Ref<NetIdentity>& target) const {
  // Shooter and target must both belong to the local map. The null test has to come first, as
  // MapOf needs a target.
  return target && MapZoneManager::ShouldShowObjectForLocalMap(MapOf(*Identity())) &&
         MapZoneManager::ShouldShowObjectForLocalMap(MapOf(*target));
}

void RocketAttackSystem::ShowRocket(Vec3 from, Ref<NetIdentity> target, int damage) {
  if (!IsShownHere(target)) return;
  // The shooter's own client starts the shot from where it has the ship itself, not from the
  // position that was sent.
  if (IsLocalPlayer()) from = GetObject().Position();
  RocketProjectile::SpawnRocketTracking(from, target->GetObject(), &GetObject(), damage, fiery);
}

void RocketAttackSystem::ShowElmo(Vec3 from, Ref<NetIdentity> target) {
  if (!IsShownHere(target)) return;
  if (IsLocalPlayer()) from = GetObject().Position();
  ElmoProjectile::SpawnElmoTracking(from, target->GetObject(), &GetObject());
}
