/*
 * Tests ids by kind, mostly through the item table, and splits cannons into those that repair and
 * those that do damage.
 */
#pragma once
#include <string_view>

// What kind of item an id stands for. Ids are compared exactly.
struct ItemKinds {
  static bool IsValidCannon(std::string_view itemId);
  // Compares with one id and doesn't ask whether the item exists.
  static bool IsRepairCannon(std::string_view itemId) { return itemId == "cannon_repair_l1"; }
  static bool IsOffensiveCannon(std::string_view itemId) {
    // An unknown id is not offensive either, as it fails the first test.
    return IsValidCannon(itemId) && !IsRepairCannon(itemId);
  }
  static bool IsValidSail(std::string_view itemId);
  static bool IsValidCrewEquip(std::string_view itemId);
  static bool IsValidBooster(std::string_view itemId);
  static bool IsValidEquipment(std::string_view itemId);
  static bool IsValidHarpoon(std::string_view itemId);
  static bool IsValidRocket(std::string_view itemId);
};
