/*
 * Counts, adds and takes items in a list that holds each id once. Adding looks the id up first and
 * raises an existing entry, and taking removes an entry that reaches zero, so both keep that rule
 * for the callers.
 */
#include "persistence/item_list.h"

#include <algorithm>

#include "engine/numbers.h"

static auto Find(auto& items, std::string_view itemId) {
  return std::find_if(items.begin(), items.end(),
                      [&](const auto& item) { return item.itemId == itemId; });
}

int CountOf(const ItemList& items, std::string_view itemId) {
  const auto found = Find(items, itemId);
  return found == items.end() ? 0 : found->quantity;
}

int CountAll(const ItemList& items) {
  int count = 0;
  for (const auto& item : items) count = AddSaturated(count, item.quantity);
  return count;
}

bool AddItems(ItemList& items, const std::string& itemId, int quantity) {
  if (quantity < 1 || itemId.empty()) return false;
  const auto found = Find(items, itemId);
  if (found == items.end())
    items.push_back({itemId, quantity});
  else
    found->quantity = AddSaturated(found->quantity, quantity);
  return true;
}

bool TakeItems(ItemList& items, std::string_view itemId, int quantity) {
  const auto found = Find(items, itemId);
  // A quantity below 1 is refused, since subtracting a negative one would add items.
  if (quantity < 1 || found == items.end() || found->quantity < quantity) return false;
  found->quantity -= quantity;
  if (found->quantity == 0) items.erase(found);
  return true;
}

int TakeUpTo(ItemList& items, std::string_view itemId, int quantity) {
  // With 3 in the list and 5 wanted, 3 are taken. A missing id counts as 0, which TakeItems
  // refuses.
  const int taken = std::min(quantity, CountOf(items, itemId));
  return TakeItems(items, itemId, taken) ? taken : 0;
}
