/*
 * Adds up the offensive cannons, each value weighted by quantity, and divides by their number;
 * damage alone stays a sum. Two cannons of range 10 and one of 40 give 20.
 */
#include "player/cannon_statistics.h"

#include "market/item_catalogue.h"
#include "player/item_kinds.h"

CannonStatistics CannonStatistics::Of(const ItemList& activeCannons) {
  // The defaults of 3 s and 100 percent would otherwise be added to the sums.
  CannonStatistics sum{.reloadTime = 0, .hitProbability = 0};
  int count = 0;
  for (const auto& [itemId, quantity] : activeCannons) {
    if (!ItemKinds::IsOffensiveCannon(itemId)) continue;
    const float weight = float(quantity);
    count += quantity;
    sum.damage += quantity * ItemCatalogue::GetDamage(itemId);
    sum.range += ItemCatalogue::GetRange(itemId) * weight;
    sum.critChance += ItemCatalogue::GetCritChance(itemId) * weight;
    sum.reloadTime += ItemCatalogue::GetReloadTime(itemId) * weight;
    sum.hitProbability += ItemCatalogue::GetHitProbability(itemId) * weight;
  }
  // Avoids a division by zero and returns those defaults.
  if (count == 0) return {};
  const float all = float(count);
  return {sum.damage, sum.range / all, sum.critChance / all, sum.reloadTime / all,
          sum.hitProbability / all};
}
