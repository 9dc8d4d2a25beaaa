#pragma once
#include "net/net_component.h"

// What a player owns.
class PlayerInventory : public NetComponent {
 public:
  float GetSailSpeedMultiplier() const { return 1; }
  void EnforceActiveCannonCapacity() {}
  float GetArmorDamageReduction() const { return 1; }
  bool ConsumeEquipment(std::string_view, int) { return false; }
};
