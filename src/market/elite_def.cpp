/*
 * Builds the game's own list of ships and keeps, for each world, the list in force, which begins
 * as a copy of it. SetRegistry takes a list from outside, restores some of its figures from the
 * game's own and puts it in force; GetAll and Get read it from then on. A pointer from Get points
 * into that list and is good until a different one replaces it.
 */
#include "market/elite_def.h"

#include <algorithm>

#include "engine/draw/sprite.h"
#include "engine/fields.h"
#include "engine/per_world.h"
#include "engine/text.h"

// In the order in which shops and menus list them.
static std::vector<EliteDef> GameDefs() {
  std::vector<EliteDef> defs{
      {EliteDef::NewPlayerLevel, "New Player", 0, 0, 0, 15000, 25, 0, EliteDef::NewPlayerSpeed,
       "EliteIcons/new_player"},
      {EliteDef::GhostShipLevel, "Ghost Ship", 0, 1500000, 0, 0, 0, 0, 1, "EliteIcons/ghost_ship"},
      {EliteDef::DesignAdminLevel, "Ghost Ship 2", 0, 750000, 0, 0, 0, 0, 1,
       "EliteIcons/ghost_ship2"},
      {EliteDef::RaidMapDesignLevel, "Raid Map Design", 0, 0, 0, 0, 0, 0, 1,
       "EliteIcons/raidmap_desing"}};
  // Hit points rise by 1000 a level and damage by one percent: level 1 has 75000 and 1%, level 10
  // has 84000 and 10%. Level 1 is sold for pearls, as GetElitePointsCost gives 0 for it.
  for (int level = 1; level <= EliteDef::MaxEliteLevel; ++level)
    defs.push_back({level, Concat("Elite ", level), 0, level == 1 ? 75000 : 0,
                    EliteDef::GetElitePointsCost(level), 74000 + 1000 * level, 75, float(level), 1,
                    Concat("EliteIcons/elite_", level)});
  defs.push_back({EliteDef::RatPackLevel, "Rat Pack", 5000000, 0, 0, 30000, 35, 1,
                  EliteDef::RatPackSpeed, "EliteIcons/rat_pack"});
  return defs;
}

struct EliteRegistry {
  std::vector<EliteDef> defs = GameDefs();
};
static const PerWorld<EliteRegistry> registry;

static const EliteDef* Find(const std::vector<EliteDef>& defs, int level) {
  const auto found = std::find_if(defs.begin(), defs.end(),
                                  [level](const auto& def) { return def.eliteLevel == level; });
  return found == defs.end() ? nullptr : &*found;
}

const std::vector<EliteDef>& EliteDef::GetAll() { return registry->defs; }
const EliteDef* EliteDef::Get(int level) { return Find(registry->defs, level); }

void EliteDef::SetRegistry(std::vector<EliteDef> defs) {
  static const std::vector<EliteDef> gameDefs = GameDefs();
  for (auto& def : defs) {
    const EliteDef* own = Find(gameDefs, def.eliteLevel);
    if (!own) continue;
    // A design is taken whole from the game's list, so a changed name or price for it has no
    // effect.
    if (own->IsDesignOnly()) def = *own;
    // Special ships such as the Rat Pack keep the given figures. The regular ones get the game's
    // hit points and, from level 2 on, its price in elite points.
    if (def.eliteLevel > MaxEliteLevel) continue;
    def.totalHp = own->totalHp;
    if (def.eliteLevel > 1) def.elitePointsCost = own->elitePointsCost;
  }
  for (int level : {GhostShipLevel, DesignAdminLevel, RatPackLevel, RaidMapDesignLevel})
    if (!Find(defs, level)) defs.push_back(*Find(gameDefs, level));
  // Every player's ship sets the same list; who holds one of its entries keeps it.
  if (defs != registry->defs) registry->defs = std::move(defs);
}

int EliteDef::GetElitePointsCost(int eliteLevel) {
  switch (eliteLevel) {
    case 2:
      return 80000;
    case 3:
      return 145000;
    case 4:
      return 350000;
    default:  // from 5 on they aren't open to players yet
      return eliteLevel >= 5 && eliteLevel <= MaxEliteLevel ? 999999999 : 0;
  }
}

bool EliteDef::IsDesignOnly() const {
  // The New Player ship adds no damage but has 15000 hit points, so it is no design. Ghost Ship 2
  // is one whatever its figures.
  return eliteLevel == DesignAdminLevel || (totalHp <= 0 && attackDamagePercent <= 0);
}

Sprite EliteDef::LoadSprite() const { return Sprites::Load(spritePath); }

void EliteDef::Fields(FieldVisitor& field) {
  field("eliteLevel", eliteLevel);
  field("displayName", displayName);
  field("goldCost", goldCost);
  field("pearlsCost", pearlsCost);
  field("elitePointsCost", elitePointsCost);
  field("totalHp", totalHp);
  field("cannonCapacity", cannonCapacity);
  field("attackDamagePercent", attackDamagePercent);
  field("speedMultiplier", speedMultiplier);
  field("spritePath", spritePath);
}
