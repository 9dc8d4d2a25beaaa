/*
 * Holds the table of harpoons, which is built at the first call and then shared, so pointers from
 * Find stay good while the program runs.
 */
#include "market/harpoon_type_def.h"

const std::vector<HarpoonTypeDef>& HarpoonTypeDef::Registry() {
  static const std::vector<HarpoonTypeDef> registry{
      {"harpoon_wooden", "Wooden Harpoon", 40, 200, 0, "HarpoonIcons/wooden"},
      {"harpoon_iron", "Iron Harpoon", 80, 500, 0, "HarpoonIcons/iron"},
      {"harpoon_steel", "Steel Harpoon", 150, 0, 150, "HarpoonIcons/steel"},
  };
  return registry;
}

const HarpoonTypeDef* HarpoonTypeDef::Find(std::string_view harpoonId) {
  for (const auto& harpoon : Registry())
    if (harpoon.harpoonId == harpoonId) return &harpoon;
  return nullptr;
}
