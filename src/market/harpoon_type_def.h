#pragma once
#include <string>
#include <string_view>
#include <vector>

// A kind of harpoon. They all stand in one table.
struct HarpoonTypeDef {
  std::string harpoonId, displayName;
  int damage, goldCost, pearlsCost;
  std::string iconSpritePath;

  static const std::vector<HarpoonTypeDef>& Registry();
  static const HarpoonTypeDef* Find(std::string_view harpoonId);  // none for an unknown one
};
