/*
 * Keeps a player's hit points on the server. The public damage methods differ only in whether
 * armour helps and who is named as the attacker; all of them end in Take, which caps the damage
 * and calls ServerDie at zero. Healing goes through Heal, which never revives a sunk ship.
 * OnHpChanged lets the sails follow each change.
 */
#include "combat/player_health.h"

#include <algorithm>

#include "combat/npc_click_attack.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "persistence/player_save.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "world/sail_control.h"
#include "world/ship_identity.h"

static const Registered<PlayerHealth> registered;

void PlayerHealth::OnServerStart() {
  RefreshMaxHpFromElite();
  // Comes after the refresh, which only lowers hit points to the new maximum and never fills them
  // up.
  hp = maxHp;
  isDead = false;
  OnHpChanged(true);
}

void PlayerHealth::Apply(const PlayerState& stored) {
  if (!ServerOnly()) return;
  hp = std::max(stored.hp, 0);
  // Death is not stored by itself: zero hit points mean a sunk ship, and the stored position is
  // then taken as the place of death.
  isDead = hp == 0;
  if (!isDead) return;
  deathMapId = stored.mapId;
  deathPosX = stored.posX;
  deathPosY = stored.posY;
}

void PlayerHealth::AddTo(PlayerSavePayload& player) const { player.hp = hp; }

int PlayerHealth::GetHealthPercent(const NetIdentity& ship) {
  const auto* health = ship.Get<PlayerHealth>();
  if (!health || health->maxHp <= 0) return -1;
  // Rounding can give 0 for a ship still afloat: 1 of 15000 is about 0.007 percent.
  return std::clamp(RoundHalfEven(float(health->hp) / float(health->maxHp) * 100), 0, 100);
}

std::string PlayerHealth::GetPlayerDisplayName(const NetIdentity& ship) {
  const auto* identity = ship.Get<ShipIdentity>();
  if (identity && !identity->playerName.empty()) return identity->playerName;
  return Concat("Player#", ship.NetId());
}

double PlayerHealth::GetLastFightTime(const Component& ship) {
  const auto* health = ship.Get<PlayerHealth>();
  const auto* cannons = ship.Get<NpcClickAttack>();
  // A missing component counts as never, so the other one alone decides.
  return std::max(health ? health->lastDamagedTime : -INFINITY,
                  cannons ? cannons->lastCombatTime : -INFINITY);
}

PlayerHealth::Attacker PlayerHealth::AttackerBehind(Connection& player) {
  const NetIdentity* ship = player.Player();
  // A connection without a ship leaves the name empty and the share at -1, unknown.
  if (!ship) return {.player = player};
  return {GetPlayerDisplayName(*ship), GetHealthPercent(*ship), player};
}

PlayerHealth::Hit PlayerHealth::TakeDamageFromNpc(int damage, const std::string& npcName,
                                                  int npcHpPercent) {
  return Take(damage, true, {npcName, npcHpPercent});
}
PlayerHealth::Hit PlayerHealth::TakeDamageFromPlayer(int damage, Connection& attacker) {
  return Take(damage, true, AttackerBehind(attacker));
}
PlayerHealth::Hit PlayerHealth::TakeRocketDamage(int damage, Connection& attacker) {
  return Take(damage, false, AttackerBehind(attacker));
}
PlayerHealth::Hit PlayerHealth::TakeDamage(int damage) { return Take(damage, false, {}); }

PlayerHealth::Hit PlayerHealth::Take(int damage, bool isArmorOfUse, const Attacker& attacker) {
  Hit hit;
  if (!ServerOnly() || isDead) return hit;
  if (auto* inventory = Get<PlayerInventory>(); inventory && isArmorOfUse) {
    if (const float factor = inventory->GetArmorDamageReduction(); factor < 1) {
      // With a factor of 0.75 a hit of 10 becomes 7.5 and so 8. Armour never brings a hit below 1,
      // and each hit that it softens uses up one unit.
      damage = std::max(RoundHalfEven(factor * float(damage)), 1);
      inventory->ConsumeEquipment("equip_armor", 1);
      hit.armorUsed = true;
    }
  }
  // What the callers show and record is the real loss: 500 on a ship with 200 left counts as 200.
  hit.damage = std::clamp(damage, 0, std::max(+hp, 0));
  if (hit.damage > 0) {
    hp -= hit.damage;
    OnHpChanged();
    lastDamagedTime = GetWorld().time;
    MarkDirty(GetObject());
  }
  if (attacker.player) TargetBeingAttackedByPlayer(attacker.player->Player());
  // Comes last, when the hit has been booked in full, since ServerDie already starts the sinking.
  if (hp <= 0) ServerDie(attacker);
  return hit;
}

void PlayerHealth::Heal(int amount) {
  if (!ServerOnly() || isDead) return;
  // The sum saturates instead of overflowing, so a huge amount simply fills the ship up.
  hp = std::min(AddSaturated(+hp, amount), +maxHp);
  OnHpChanged();
}

void PlayerHealth::HealFromSupport(int amount, NetIdentity& healer) {
  const int before = hp;
  Heal(amount);
  // A full ship gains nothing and keeps its old time, but its owner still hears of the healer.
  if (hp > before) lastLegitimateHealTime = GetWorld().time;
  TargetBeingRepairedByPlayer(healer);
}

void PlayerHealth::RefreshMaxHpFromElite() {
  const auto* elite = Get<PlayerElite>();
  if (!ServerOnly() || !elite) return;
  // At least 1, so that the percentage always has something to divide by.
  maxHp = std::max(elite->GetTotalHp(), 1);
  hp = std::min(+hp, +maxHp);
  OnHpChanged(true);
}

void PlayerHealth::OnHpChanged(bool isNewState) {
  if (auto* sails = Get<SailControl>()) sails->CheckHealthAndUpdateSails(isNewState);
}
