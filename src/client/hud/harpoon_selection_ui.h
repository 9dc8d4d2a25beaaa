#pragma once
#include "client/hud/weapon_supply.h"

// The harpoons that the own ship throws.
class HarpoonSelectionUI : public WeaponSupply {
 public:
  HarpoonSelectionUI() : WeaponSupply({"harpoon_wooden", "harpoon_iron", "harpoon_steel"}) {}

 protected:
  const std::string& Remembered() const override;
  void Remember(const std::string& itemId) override;
};
