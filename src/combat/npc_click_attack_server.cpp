/*
 * Decides on the server what a shot does. AttackNpc and AttackPlayer check the request, branch off
 * to a repair for repair ammunition, and otherwise go through IsReadyToHit, Fire and the target's
 * own damage method before they tell the clients. Load is the one place where ammunition is spent
 * and the reload begins, so every refusal that should cost the player nothing has to come before
 * Fire or FireRepairShot. An effect of 0 ends the attack or repair without a display.
 */
#include <algorithm>

#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/numbers.h"
#include "engine/world.h"
#include "guilds/guild_island_system.h"
#include "guilds/guild_island_tower.h"
#include "market/market_ui.h"
#include "npc/npc_ship.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "rankings/player_records.h"
#include "world/map_zone_manager.h"
#include "world/ship_identity.h"

static constexpr int healingSpread = 50;            // hit points, to both sides
static constexpr double ammoChangeCooldown = 0.25;  // seconds

// One step of a sum of bonuses, each of which is rounded.
static int AddPercent(int value, float percent) {
  // Halves go to the even neighbour: 50 percent on 5 gives 7.5 and so 8, on 3 it gives 4.5 and so
  // 4. A bonus of zero or less leaves the value as it is.
  return percent > 0 ? RoundHalfEven((percent / 100 + 1) * float(value)) : value;
}

// Only for display; the damage does not depend on it. 7 rounds show 7 balls, or 14 on a critical
// hit; 15 rounds show 10, or 20.
static int CountShownBalls(int rounds, bool isCrit) {
  return isCrit ? std::min(2 * rounds, 20) : std::min(rounds, 10);
}

// Without a word to the player: his own client asks for nothing that this refuses.
bool NpcClickAttack::MayFire(const std::string& targetMapId, const std::string& ammoId) const {
  const std::string& mapId = Get<MapZoneManager>()->currentMapId;
  // An empty map id is refused on its own, or two ships that both have none would count as being
  // on the same map.
  return !Get<PlayerHealth>()->isDead && !mapId.empty() && mapId == targetMapId &&
         AmmoTypeDef::Find(ammoId);
}

bool NpcClickAttack::IsReadyToHit(const NetIdentity& target, std::string_view ammoId) {
  // The reload is tested before the range, so a player who is both too early and too far away
  // hears only of the reload.
  if (reloading.IsRunning()) {
    TargetServerAttackCooldownRemaining(float(reloading.Remaining()));
    return false;
  }
  if (!Reaches(target, ammoId)) {
    TargetServerAttackOutOfRange();
    return false;
  }
  // Ammunition that does no damage is refused without a message. Repair shots pass here too, so
  // their ammunition needs a positive value as well.
  return AmmoTypeDef::GetDamage(ammoId) > 0;
}

// One round for each cannon, as long as there are some. From here on the cannons reload.
int NpcClickAttack::Load(const std::string& ammoId) {
  auto& inventory = *Get<PlayerInventory>();
  const int rounds = inventory.ConsumeAmmo(ammoId, CountCannonsFor(ammoId));
  // Without a round there is neither a reload nor an acceptance, and the callers end up with
  // nothing to apply.
  if (rounds <= 0) return 0;
  const float reload = ammoId == RepairAmmoId ? MarketUI::GetReloadTime(RepairCannonId)
                                              : inventory.GetEffectiveReload(Get<MarketUI>());
  reloading.Begin(reload);
  TargetServerAttackAccepted(reload);
  MarkDirty(GetObject());
  return rounds;
}

// Raises the effect in place and uses up one unit, whatever the number of rounds. Both callers
// come here only after their early returns, so a volley without a hit costs no gunpowder.
void NpcClickAttack::UseGunpowder(Volley& volley) {
  auto& inventory = *Get<PlayerInventory>();
  const float bonus = inventory.GetGunpowderDamageBonus();
  if (bonus <= 0) return;
  volley.effect = AddPercent(volley.effect, bonus);
  volley.hasGunpowder = true;
  inventory.ConsumeEquipment("equip_gunpowder", 1);
}

auto NpcClickAttack::Fire(const std::string& ammoId, float islandBonus) -> Volley {
  const auto& inventory = *Get<PlayerInventory>();
  const auto* market = Get<MarketUI>();
  // Loading comes first: the rounds are spent and the reload runs even if none of them hits.
  Volley volley{.rounds = Load(ammoId)};
  const float chance = std::clamp(inventory.GetWeightedHitProbability(market), 0.f, 100.f);
  // The number of hits is not drawn by chance but computed as a share: 10 rounds at 75 percent
  // give 7.5 and so 8 hits, at 4 percent 0.4 and so none.
  const int hits = RoundHalfEven(chance / 100 * float(volley.rounds));
  if (hits == 0) return volley;

  lastCombatTime = GetWorld().time;
  auto& elite = *Get<PlayerElite>();
  // Points count the rounds fired, not the hits.
  if (ammoId == "ammo_explosive" || ammoId == "ammo_flares") elite.AddElitePoints(volley.rounds);

  Random& random = GetWorld().random;
  const int most = AmmoTypeDef::GetDamage(ammoId) * hits;
  // Takes off up to 5 percent at random. With 8 hits of 50 the most is 400, and a draw of -0.03
  // leaves 388.
  volley.effect = RoundHalfEven((1 + random.Float(-0.05f, 0)) * float(most));
  // The bonuses compound, each on the rounded result of the one before: 100 with 10 percent twice
  // becomes 110 and then 121. Changing their order can change the rounding.
  volley.effect = AddPercent(volley.effect, elite.GetAttackDamageBonus());
  volley.effect = AddPercent(volley.effect, inventory.GetGunnerDamageBonus());
  UseGunpowder(volley);
  volley.effect = AddPercent(volley.effect, islandBonus);
  volley.isCrit = random.Float(0, 100) < inventory.GetWeightedCritChance(market);
  // Comes last, so the multiplier also raises all the bonuses above.
  if (volley.isCrit) volley.effect = RoundHalfEven(critMultiplier * float(volley.effect));
  return volley;
}

auto NpcClickAttack::FireRepairShot() -> Volley {
  Volley volley{.rounds = Load(RepairAmmoId)};
  if (volley.rounds == 0) return volley;
  // Repair shots all land: there is no hit chance, spread or critical hit here, only gunpowder.
  volley.effect = volley.rounds * AmmoTypeDef::GetDamage(RepairAmmoId);
  UseGunpowder(volley);
  return volley;
}

void NpcClickAttack::AttackNpc(Connection& player, Ref<NetIdentity> target, std::string ammoId) {
  auto* ship = target ? target->Get<NpcShip>() : nullptr;
  if (!ship || !MayFire(ship->mapId, ammoId)) return;
  // Branches off before the warning about friendly towers, because a friendly tower is just what
  // may be repaired.
  if (ammoId == RepairAmmoId) return RepairNpc(*ship, player);
  if (ship->IsFriendlyGuildTowerAttacker(player))
    return TargetShowActionWarning(GuildTowerAttackWarning);
  if (!IsReadyToHit(*target, ammoId)) return;
  // Only warns a ship that has repair cannons but none for this ammunition. One with no cannons at
  // all goes on to Fire, where there is nothing to load.
  if (CountCannonsFor(ammoId) == 0 && CountCannonsFor(RepairAmmoId) > 0)
    return TargetShowActionWarning(RepairWrongAmmoWarning);

  const Volley volley =
      Fire(ammoId,
           GuildIslandSystem::GetNpcDamageBonusPercentForPlayer(ShipIdentity::PlayerIdOf(*this)));
  if (volley.effect == 0) return;
  // Taken before TakeDamage lowers the hit points. An effect of 300 on a ship with 120 left shows
  // 120, while TakeDamage gets the full 300. The plus sign turns the synced value into a plain
  // int, as std::min needs two of one type.
  const int damage = std::min(volley.effect, +ship->hp);
  ship->TakeDamage(volley.effect, player, volley.isCrit, false);
  RpcShowCannonball(GetObject().Position(), target, volley.isCrit, damage,
                    CountShownBalls(volley.rounds, volley.isCrit), ammoId, volley.hasGunpowder,
                    Get<MapZoneManager>()->currentMapId);
}

void NpcClickAttack::AttackPlayer(Connection& player, Ref<NetIdentity> target, std::string ammoId) {
  // A ship cannot be its own target, neither to attack nor to repair.
  auto* health = target && target != Identity() ? target->Get<PlayerHealth>() : nullptr;
  if (!health || health->hp < 1 || !HasItsStoredState(target->GetObject()) ||
      !MayFire(target->Get<MapZoneManager>()->currentMapId, ammoId))
    return;
  if (IsPvpBlockedInPveMap(*target)) return TargetPvpBlockedInPveMap();
  if (ammoId == RepairAmmoId) return RepairPlayer(*target);
  if (!IsReadyToHit(*target, ammoId)) return;

  const Volley volley = Fire(ammoId, 0);
  if (volley.effect == 0) return;
  // The victim counts as fighting from the same moment, which GetLastFightTime reads for it.
  target->Get<NpcClickAttack>()->lastCombatTime = lastCombatTime;
  // The damage that comes back is after armour and no more than the hit points that were left. The
  // display and the record below use it instead of volley.effect.
  const auto hit = health->TakeDamageFromPlayer(volley.effect, player);
  RpcShowPvpCannonball(GetObject().Position(), target, volley.isCrit, hit.damage,
                       CountShownBalls(volley.rounds, volley.isCrit), ammoId, volley.hasGunpowder,
                       hit.armorUsed, Get<MapZoneManager>()->currentMapId);
  IncrementPvpDamageAsync(ShipIdentity::PlayerIdOf(*this), hit.damage);
  TargetPvpAttacking(target);
}

void NpcClickAttack::RepairNpc(NpcShip& tower, Connection& player) {
  if (tower.isDead || CountCannonsFor(RepairAmmoId) == 0 ||
      !IsReadyToHit(*tower.Identity(), RepairAmmoId))
    return;
  if (!tower.IsFriendlyGuildTowerAttacker(player)) return TargetShowActionWarning(RepairNpcWarning);
  // Still ahead of FireRepairShot, so a full tower costs no ammunition and starts no reload.
  if (tower.hp >= tower.maxHp) return TargetShowActionWarning(RepairTowerFullWarning);

  const Volley shot = FireRepairShot();
  // Never mends past the maximum: a shot of 300 on a tower with 4900 of 5000 gains 100.
  const int gained = std::min(shot.effect, tower.maxHp - tower.hp);
  if (gained <= 0) return;
  tower.hp += gained;
  auto* islands = GuildIslandSystem::Instance();
  if (auto* island = tower.Get<GuildIslandTower>(); island && islands)
    islands->OnTowerRepairedServer(island->islandId, island->slot, *island);
  RpcShowRepairNpc(*tower.Identity(), gained, shot.hasGunpowder,
                   Get<MapZoneManager>()->currentMapId);
}

void NpcClickAttack::RepairPlayer(NetIdentity& target) {
  auto& health = *target.Get<PlayerHealth>();
  // Here a full ship is refused silently, and again before anything is spent.
  if (CountCannonsFor(RepairAmmoId) == 0 || !IsReadyToHit(target, RepairAmmoId) ||
      health.hp >= health.maxHp)
    return;
  const Volley shot = FireRepairShot();
  if (shot.effect == 0) return;
  const int before = health.hp;
  const int luck = GetWorld().random.IntIncluding(-healingSpread, healingSpread);
  // The luck may outweigh a weak shot: 30 with a draw of -50 would be -20, and the floor makes it
  // 1.
  health.HealFromSupport(std::max(shot.effect + luck, 1), *Identity());
  // Shows what was really gained. 230 points on a ship with 14900 of 15000 show as 100.
  RpcShowRepairGain(target, health.hp - before, shot.hasGunpowder,
                    Get<MapZoneManager>()->currentMapId);
  TargetPvpRepairing(target);
}

void NpcClickAttack::ChangeSelectedAmmo(std::string ammoId) {
  if (!changingAmmo.TryBegin(ammoChangeCooldown)) return;
  const bool isOwned = AmmoTypeDef::Find(ammoId) && Get<PlayerInventory>()->HasAmmo(ammoId);
  // An empty id is allowed and clears the choice; any other must be known and owned. Choosing the
  // same again shows no charge and saves nothing.
  if ((!ammoId.empty() && !isOwned) || savedAmmoId == ammoId) return;
  savedAmmoId = ammoId;
  TargetShowEquipmentChangeCharge();
  MarkDirty(GetObject());
}
