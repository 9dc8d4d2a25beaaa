/*
 * Keeps no combat state of its own: questions about selection, target and firing are read from
 * FireControl, and the chosen ammunition from AmmoSelectionUI. OnLocalPlayerStart adds the combat
 * displays to the local player's ship, and the Show methods pass what they are given to those
 * displays or spawn projectiles. Every lookup of such a component is checked for null, so the same
 * calls do nothing on a ship that lacks it.
 */
#include "client/hud/ammo_selection_ui.h"
#include "client/hud/cannon_buttons.h"
#include "client/hud/combat_target_ui.h"
#include "client/kit/palette.h"
#include "client/shell/settings_menu.h"
#include "combat/cannonball_projectile.h"
#include "combat/fire_control.h"
#include "combat/flare_projectile.h"
#include "combat/npc_click_attack.h"
#include "combat/repair_projectile.h"
#include "combat/ship_cannon_indicator.h"
#include "engine/world.h"
#include "npc/npc_ship.h"
#include "world/map_zone_manager.h"

static constexpr int flaresOfVolley = 8, sparksOfRepair = 8;

// A headless world gets none of these components, so the queries below answer null or false there
// unless something else adds them.
void NpcClickAttack::OnLocalPlayerStart() {
  if (GetWorld().headless) return;
  Object& ship = GetObject();
  ship.GetOrAdd<CombatTargetUI>();
  ship.GetOrAdd<ShipCannonIndicator>();
  ship.GetOrAdd<FireControl>();
  ship.GetOrAdd<CannonButtons>();
}

static NpcShip* AsNpc(NetIdentity* ship) { return ship ? ship->Get<NpcShip>() : nullptr; }
// Whatever carries no NpcShip counts as a player. Null stays null, because AsNpc(nullptr) is null
// and the ship itself is returned.
static NetIdentity* AsPlayer(NetIdentity* ship) { return AsNpc(ship) ? nullptr : ship; }
static NetIdentity* Selected(const FireControl* control) {
  return control ? control->Selected() : nullptr;
}
static NetIdentity* Target(const FireControl* control) {
  return control ? control->Target() : nullptr;
}

NpcShip* NpcClickAttack::SelectedNpc() const { return AsNpc(Selected(Get<FireControl>())); }
NetIdentity* NpcClickAttack::SelectedPlayer() const {
  return AsPlayer(Selected(Get<FireControl>()));
}
// Reads Target, not Selected: a ship can be selected without being the one under attack.
NpcShip* NpcClickAttack::AttackingNpc() const { return AsNpc(Target(Get<FireControl>())); }
NetIdentity* NpcClickAttack::AttackingPlayer() const {
  return AsPlayer(Target(Get<FireControl>()));
}
bool NpcClickAttack::IsAutoAttacking() const {
  const auto* control = Get<FireControl>();
  return control && control->IsFiring();
}
// Compares with what the panel holds now, not with savedAmmoId, which ChangeSelectedAmmo sets on
// the server.
bool NpcClickAttack::IsRepairAmmoSelected() const {
  const auto* box = Get<AmmoSelectionUI>();
  return box && box->Chosen() == RepairAmmoId;
}

void NpcClickAttack::DeselectOnly() {
  if (auto* control = Get<FireControl>()) control->Select(nullptr);
}
void NpcClickAttack::StopAutoAttackPublic() {
  if (auto* control = Get<FireControl>()) control->StopCannons();
}
// PlayerHealth::ServerDie calls this for a ship that sinks, so it must stay harmless on a ship
// without FireControl.
void NpcClickAttack::ClearAllTargets() {
  if (auto* control = Get<FireControl>()) control->ClearTargets();
}
void NpcClickAttack::StartEquipmentChangeCharge(float seconds) {
  if (auto* buttons = Get<CannonButtons>()) buttons->ShowEquipmentChange(seconds);
}

// Sends the command directly, without going through FireControl. Only the local player's own ship
// may send it; on all others the call does nothing.
void NpcClickAttack::LoadBotTryAttackPlayer(NetIdentity& target, const std::string& ammoId) {
  if (IsLocalPlayer()) CmdAttackPlayer(target, ammoId);
}

void NpcClickAttack::ShowAccepted(float reload) {
  if (auto* control = Get<FireControl>()) control->OnFired(reload);
}
void NpcClickAttack::ShowReloading(float remaining) {
  if (auto* control = Get<FireControl>()) control->OnReloading(remaining);
}
void NpcClickAttack::ShowOutOfRange() {
  if (auto* control = Get<FireControl>()) control->OnOutOfRange();
}
void NpcClickAttack::ShowWarning(std::string text) {
  if (auto* control = Get<FireControl>()) control->Warn(text);
}
void NpcClickAttack::ShowAttackOn(Ref<NetIdentity> victim) {
  // The reference is tested along with the panel, since the victim may be gone on this client by
  // the time the call arrives.
  if (auto* panel = Get<CombatTargetUI>(); panel && victim) panel->OnAttackingPlayer(*victim);
}
void NpcClickAttack::ShowRepairOf(Ref<NetIdentity> repaired) {
  if (auto* panel = Get<CombatTargetUI>(); panel && repaired) panel->OnRepairingPlayer(*repaired);
}
void NpcClickAttack::ShowEquipmentChange() { StartEquipmentChangeCharge(); }

// Gunpowder picks the pair of colours and the critical hit picks one of the two, so the four cases
// stay distinct.
static Color DamageColor(bool hasGunpowder, bool isCrit) {
  if (hasGunpowder) return isCrit ? Color{0.78f, 0.63f, 0.02f} : Color{0.9f, 0.42f, 0};
  return isCrit ? Color{1, 0.08f, 0} : Palette::red;
}

void NpcClickAttack::ShowVolley(Vec3 from, Ref<NetIdentity> target, bool isCrit, int damage,
                                int count, std::string ammoId, bool hasGunpowder,
                                std::string mapId) {
  // The added false is hasArmor: this kind of volley never shows armour.
  ShowPvpVolley(from, target, isCrit, damage, count, std::move(ammoId), hasGunpowder, false,
                std::move(mapId));
}

void NpcClickAttack::ShowPvpVolley(Vec3 from, Ref<NetIdentity> target, bool isCrit, int damage,
                                   int count, std::string ammoId, bool hasGunpowder, bool hasArmor,
                                   std::string mapId) {
  // The target can be missing on this client, and a volley on a map that the local player does not
  // see is dropped before any sound or flash.
  if (!target || !MapZoneManager::ShouldShowObjectForLocalMap(mapId)) return;
  Object& ship = GetObject();
  if (IsLocalPlayer()) {
    // The player's own balls start where the ship is on this screen, not at the position sent
    // along, which is older by the time it arrives.
    from = ship.Position();
    if (auto* sounds = GetWorld().FindFirst<SettingsMenu>()) sounds->PlayCannonShot();
    if (auto* sign = Get<ShipCannonIndicator>()) sign->ShowCannonFlash();
  }
  const Color color = DamageColor(hasGunpowder, isCrit);
  // Flares fly in a fixed number and ignore count.
  if (ammoId == "ammo_flares")
    return FlareProjectile::SpawnVolleyTracking(from, target->GetObject(), flaresOfVolley, isCrit,
                                                damage, color, &ship, hasGunpowder, hasArmor);
  const bool isNatural = ammoId == "ammo_hollow" || ammoId == "ammo_explosive";
  // These two kinds replace the count that was sent: a critical volley sent with 20 balls shows 6,
  // an ordinary one with 10 shows 4. The damage stays as sent.
  if (isNatural) count = isCrit ? 6 : 4;
  CannonballProjectile::SpawnVolleyTracking(from, target->GetObject(), count, isCrit, damage, color,
                                            &ship, hasGunpowder, hasArmor, isNatural);
}

void NpcClickAttack::ShowRepair(Ref<NetIdentity> target, int healAmount, bool hasGunpowder,
                                std::string mapId) {
  // A repair that gained nothing shows nothing, not even the flash.
  if (!target || healAmount <= 0 || !MapZoneManager::ShouldShowObjectForLocalMap(mapId)) return;
  Object& ship = GetObject();
  RepairProjectile::SpawnVolleyTracking(ship.Position(), target->GetObject(), sparksOfRepair, &ship,
                                        healAmount, hasGunpowder);
  if (auto* sign = Get<ShipCannonIndicator>()) sign->ShowCannonFlash();
}
