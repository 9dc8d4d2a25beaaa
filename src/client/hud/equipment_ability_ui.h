#pragma once
#include <string>

#include "net/net_component.h"

// Switches gunpowder and armour on and off, and takes the ticket to the event map.
class EquipmentAbilityUI : public NetComponent {
 public:
  static EquipmentAbilityUI* LocalInstance() { return nullptr; }  // the own ship's

  bool IsGunpowderActive() const { return false; }
  bool IsArmorActive() const { return false; }
  void ToggleEquipmentFromHotbar(const std::string& /*equipId*/) {}

  // From its list to the hotbar.
  static bool IsDragging() { return false; }
  static std::string GetDraggingItemId() { return {}; }
};
