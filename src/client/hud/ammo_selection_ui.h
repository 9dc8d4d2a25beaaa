#pragma once
#include "client/hud/weapon_supply.h"

// The ammunition of the own cannons. With it come the choice of harpoons and the hotbar.
class AmmoSelectionUI : public WeaponSupply {
 public:
  AmmoSelectionUI();
  void OnCreate() override;

 protected:
  const std::string& Remembered() const override;
  void Remember(const std::string& itemId) override;
};
