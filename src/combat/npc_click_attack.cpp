/*
 * Holds the rules for cannons that need no side of their own: how many fire a given ammunition,
 * how far they reach and where players may not fight.
 */
#include "combat/npc_click_attack.h"

#include "engine/fields.h"
#include "engine/object.h"
#include "market/market_ui.h"
#include "player/player_inventory.h"
#include "world/map_zone_manager.h"
#include "world/range_helper.h"

static const Registered<NpcClickAttack> registered;

void NpcClickAttack::Fields(FieldVisitor& field) {
  field("fallbackRange", fallbackRange);
  field("critMultiplier", critMultiplier);
}

int NpcClickAttack::CountCannonsFor(std::string_view ammoId) const {
  const bool areForRepair = ammoId == RepairAmmoId;
  int count = 0;
  // Aboard a ship with 10 repair cannons and 20 offensive ones, repair ammunition counts 10 and
  // any other 20.
  for (const auto& [cannonId, quantity] : Get<PlayerInventory>()->activeItems)
    if (areForRepair ? cannonId == RepairCannonId : PlayerInventory::IsOffensiveCannon(cannonId))
      count += quantity;
  return count;
}

bool NpcClickAttack::Reaches(const NetIdentity& target, std::string_view ammoId) const {
  const float range = ammoId == RepairAmmoId ? MarketUI::GetRange(RepairCannonId)
                                             : Get<PlayerInventory>()->GetMaxRange(Get<MarketUI>());
  // A range of zero or less counts as none, and fallbackRange takes its place.
  return RangeHelper::IsInEllipseRange(GetObject().Position(), target.GetObject().Position(),
                                       range > 0 ? range : fallbackRange);
}

// One of the two ships on a PvE map is enough. The target must have a MapZoneManager.
bool NpcClickAttack::IsPvpBlockedInPveMap(const NetIdentity& target) const {
  return MapZoneManager::IsPveMapId(Get<MapZoneManager>()->currentMapId) ||
         MapZoneManager::IsPveMapId(target.Get<MapZoneManager>()->currentMapId);
}
