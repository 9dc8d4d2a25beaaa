#pragma once
#include "persistence/item_list.h"

// How a ship's cannons shoot together: means over all that do damage. These first values are those
// of a ship without any.
struct CannonStatistics {
  int damage = 0;
  float range = 0;
  float critChance = 0;  // percent
  float reloadTime = 3;  // seconds
  float hitProbability = 100;

  static CannonStatistics Of(const ItemList& activeCannons);
};
