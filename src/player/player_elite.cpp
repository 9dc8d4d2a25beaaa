/*
 * Holds which ships a player owns, equips and wears, and derives the ship's stats from the
 * equipped one. The setters check ownership and then pass the effects on to health, cannons and
 * speed. Points unlock ships as they are earned, and Apply rebuilds everything from a stored
 * state, dropping what the points no longer cover. On clients a change of the worn ship loads new
 * pictures.
 */
#include "player/player_elite.h"

#include <algorithm>

#include "client/view/ship_visual_anim8_dir.h"
#include "combat/player_health.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "persistence/goods.h"
#include "persistence/player_save.h"
#include "player/player_inventory.h"
#include "world/ship_route_move.h"

static const Registered<PlayerElite> registered;

static bool IsDesign(int level) {
  const EliteDef* def = EliteDef::Get(level);
  return def && def->IsDesignOnly();
}

void PlayerElite::Fields(FieldVisitor& field) {
  field("eliteDefs", eliteDefs);
  field("enforceEliteOwnershipByPointsOnLoad", enforceEliteOwnershipByPointsOnLoad);
}

bool PlayerElite::OwnsElite(int level) const {
  return level == EliteDef::NewPlayerLevel ||
         std::find(ownedElites.begin(), ownedElites.end(), level) != ownedElites.end();
}

const EliteDef* PlayerElite::GetEquippedStatDef() const {
  const EliteDef* equipped = EliteDef::Get(equippedElite);
  // Level 0, an unknown level and a design all fall back to the starter ship, so the getters below
  // needn't tell them apart.
  if (equipped && equippedElite > 0 && !equipped->IsDesignOnly()) return equipped;
  return EliteDef::Get(EliteDef::NewPlayerLevel);
}
int PlayerElite::GetTotalHp() const {
  const EliteDef* def = GetEquippedStatDef();
  // The fixed number serves only if the registry lacks even the starter ship.
  return def ? def->totalHp : 15000;
}
float PlayerElite::GetAttackDamageBonus() const {
  const EliteDef* def = GetEquippedStatDef();
  return def ? def->attackDamagePercent : 0;
}
int PlayerElite::GetCannonCapacity() const {
  const EliteDef* def = GetEquippedStatDef();
  // A capacity of 0 or less counts as not set and gives 25.
  return def && def->cannonCapacity > 0 ? def->cannonCapacity : 25;
}
float PlayerElite::GetSpeedMultiplier() const {
  const EliteDef* def = GetEquippedStatDef();
  // The starter ship and the rat pack have fixed speeds that win over the multiplier in their
  // definitions.
  if (!def || def->eliteLevel == EliteDef::NewPlayerLevel) return EliteDef::NewPlayerSpeed;
  if (def->eliteLevel == EliteDef::RatPackLevel) return EliteDef::RatPackSpeed;
  return def->speedMultiplier > 0 ? def->speedMultiplier : 1;
}

void PlayerElite::SetEquippedElite(int level) {
  if (!ServerOnly()) return;
  // Ownership of a design is checked by SetWornElite, and the equipped ship stays as it is.
  if (IsDesign(level)) return SetWornElite(level);
  if (level != 0 && !OwnsElite(level)) return;
  equippedElite = level;
  // The level must be set by now, because maximum health, cannon capacity and speed are worked out
  // from the equipped ship.
  if (auto* health = Get<PlayerHealth>()) health->RefreshMaxHpFromElite();
  if (auto* inventory = Get<PlayerInventory>()) {
    inventory->EnforceActiveCannonCapacity();
    if (auto* ship = Get<ShipRouteMove>())
      ship->ApplySailSpeedBonus(inventory->GetSailSpeedMultiplier());
  }
}

void PlayerElite::SetWornElite(int level) {
  if (ServerOnly() && (level == 0 || OwnsElite(level))) wornElite = level;
}

void PlayerElite::UnlockElite(int level) {
  // The check keeps duplicates out of the list, and the starter ship too, which counts as owned
  // without being in it.
  if (ServerOnly() && !OwnsElite(level)) ownedElites.Add(level);
}

void PlayerElite::AddElitePoints(int amount) {
  if (!ServerOnly() || amount <= 0) return;
  elitePoints = AddSaturated(+elitePoints, amount);
  UnlockWhatPointsSufficeFor();
}

void PlayerElite::RemoveElitePoints(int amount) {
  // Takes no ship away at once; ownership is compared with the points again in the next Apply.
  if (ServerOnly()) elitePoints = std::max(elitePoints - amount, 0);
}

void PlayerElite::UnlockWhatPointsSufficeFor() {
  for (const auto& def : EliteDef::GetAll()) {
    // A cost of 0 or less means that points can't buy the ship. With 500 points, ships for 300 and
    // 500 are unlocked and one for 800 is not.
    if (def.elitePointsCost <= 0 || elitePoints < def.elitePointsCost || OwnsElite(def.eliteLevel))
      continue;
    UnlockElite(def.eliteLevel);
    Log("Auto-unlocked Elite ", def.eliteLevel, " (", def.displayName,
        ") per lojtarin me ELP=", +elitePoints);
  }
}

// What points unlock is the player's only while there are enough of them.
bool PlayerElite::IsStillOwned(int level) const {
  const EliteDef* def = EliteDef::Get(level);
  if (!def) return false;
  // Designs are exempt from the check by points, as is everything when the setting is off. Unknown
  // levels are dropped in either case.
  if (!enforceEliteOwnershipByPointsOnLoad || def->IsDesignOnly()) return true;
  if (def->elitePointsCost > 0) return elitePoints >= def->elitePointsCost;
  // A ship that costs no points is kept if it has a price in gold or pearls. One without any price
  // is dropped.
  return def->goldCost > 0 || def->pearlsCost > 0;
}

void PlayerElite::Apply(const PlayerState& stored) {
  if (!ServerOnly()) return;
  // Set first, because both the check of the stored ships and the unlocking below compare with it.
  elitePoints = std::max(stored.elitePoints, 0);
  ownedElites.Clear();
  for (int level : stored.ownedElites)
    if (IsStillOwned(level)) UnlockElite(level);
  UnlockWhatPointsSufficeFor();

  // Unlike the setters, this doesn't accept 0, so after loading both levels name a ship.
  const auto isUsable = [this](int level) { return level > 0 && OwnsElite(level); };
  const int before = stored.equippedElite;
  // An equipped design becomes the look if no usable one is stored. With an owned design 50
  // equipped and 0 worn, the player sails with the stats of 99 and looks like 50.
  equippedElite = isUsable(before) && !IsDesign(before) ? before : EliteDef::NewPlayerLevel;
  if (isUsable(stored.wornElite))
    wornElite = stored.wornElite;
  else
    wornElite = isUsable(before) && IsDesign(before) ? before : equippedElite;
  // Last, since the maximum depends on the equipped level chosen above.
  if (auto* health = Get<PlayerHealth>()) health->RefreshMaxHpFromElite();
}

void PlayerElite::AddTo(PlayerSavePayload& player) const {
  player.ownedElites = ownedElites.Items();
  player.equippedElite = equippedElite;
  player.elitePoints = elitePoints;
  player.wornElite = wornElite;
}

bool PlayerElite::Keeps(const Goods& goods) const { return !goods.elites.empty(); }

void PlayerElite::OnServerStart() {
  // An empty list leaves the registry as it is.
  if (!eliteDefs.empty()) EliteDef::SetRegistry(eliteDefs);
  // Before the worn ship, which takes its level from here: if both are 0, both become 99.
  if (equippedElite <= 0) equippedElite = EliteDef::NewPlayerLevel;
  if (wornElite <= 0) wornElite = equippedElite;
}

void PlayerElite::OnClientStart() {
  if (!eliteDefs.empty()) EliteDef::SetRegistry(eliteDefs);
  // Otherwise the look is only refreshed when the worn level changes, so the first one must be
  // shown here.
  ShowLook();
}

EliteSpriteSet PlayerElite::LoadSpriteSet(int level) {
  switch (level) {
    case 0:
      return {};
    case EliteDef::RatPackLevel:
      return EliteSpriteSet::Load("EliteSpriteSets/rat_pack");
    case EliteDef::RaidMapDesignLevel:
      return EliteSpriteSet::Load("EliteSpriteSets/raidmap_desing");
    case EliteDef::GhostShipLevel:
      return EliteSpriteSet::Load("EliteSpriteSets/ghost_ship");
    case EliteDef::DesignAdminLevel:
      return EliteSpriteSet::Load("EliteSpriteSets/ghost_ship2");
    case EliteDef::NewPlayerLevel:
      return EliteSpriteSet::Load("EliteSpriteSets/new_player");
    default:
      // Level 7 is read from "EliteSpriteSets/elite_7".
      return EliteSpriteSet::Load(Concat("EliteSpriteSets/elite_", level));
  }
}

void PlayerElite::ShowLook() {
  if (auto* ship = GetObject().GetBelow<ShipVisualAnim8Dir_FromDelta>())
    ship->ApplyEliteSprites(LoadSpriteSet(GetVisualEliteLevel()));
}
