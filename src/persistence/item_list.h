#pragma once
#include <string>
#include <vector>

#include "persistence/inventory_item_data.h"

// Items that somebody has. Each id stands there once, with a quantity of 1 or more.
using ItemList = std::vector<InventoryItemData>;

int CountOf(const ItemList& items, std::string_view itemId);
int CountAll(const ItemList& items);
bool AddItems(ItemList& items, const std::string& itemId, int quantity);  // false for none
// False, and nothing is taken, when there are fewer.
bool TakeItems(ItemList& items, std::string_view itemId, int quantity);
int TakeUpTo(ItemList& items, std::string_view itemId, int quantity);  // how many it took
