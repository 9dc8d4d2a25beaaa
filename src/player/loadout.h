#pragma once
#include "persistence/item_list.h"

// Cannons or sails: some are in use on the ship, up to a limit, the others in storage. Repair
// cannons are never in use together with cannons that do damage.
struct Loadout {
  ItemList active, storage;
  int limit = 0;

  bool HasRoomFor(int quantity) const;
  bool GoesWithActive(std::string_view itemId) const;

  // Each is false if it changes nothing.
  bool AddActive(const std::string& itemId, int quantity);
  bool Equip(const std::string& itemId, int quantity);
  bool Store(const std::string& itemId, int quantity);
  bool EquipAll(const std::string& itemId);  // as many as there is room for
  bool StoreAbove(int count);                // until no more are active, the last first
};

// The rules for cannons that come from the database: unknown ones are gone, and what can't be in
// use goes to storage.
Loadout LoadCannons(const ItemList& active, const ItemList& storage, int limit);
