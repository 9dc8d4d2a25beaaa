/*
 * Changes land in the held lists at once and only leave a note that there is news.
 * TellOwnerWhenDue later copies all four kinds into the synced lists together, which Items reads
 * where a client is active.
 */
#include "player/consumable_stock.h"

static constexpr double wordInterval = 0.6;
static constexpr int largeChange = 10;

const ItemList& ConsumableStock::Items(Kind kind) const {
  return IsClientActive() ? shown[kind].Items() : held[kind];
}

void ConsumableStock::Add(Kind kind, const std::string& itemId, int quantity) {
  AddItems(held[kind], itemId, quantity);
  OnChange(quantity);
}

bool ConsumableStock::Take(Kind kind, std::string_view itemId, int quantity) {
  if (!TakeItems(held[kind], itemId, quantity)) return false;
  OnChange(quantity);
  return true;
}

int ConsumableStock::TakeUpTo(Kind kind, std::string_view itemId, int quantity) {
  const int taken = ::TakeUpTo(held[kind], itemId, quantity);
  OnChange(taken);
  return taken;
}

void ConsumableStock::Replace(Kind kind, const ItemList& items) {
  held[kind] = items;
  OnChange(largeChange);
}

void ConsumableStock::OnChange(int quantity) {
  // A TakeUpTo that got nothing ends here, so it causes no sending.
  if (quantity < 1) return;
  hasNews = true;
  if (quantity >= largeChange) TellOwnerSoon();
}

void ConsumableStock::TellOwnerWhenDue() {
  // News is checked first: a quiet call must not begin the cooldown, or the next change would wait
  // for nothing.
  if (!hasNews || !word.TryBegin(wordInterval)) return;
  for (int kind = Ammo; kind <= Rockets; ++kind) shown[kind].Assign(held[kind]);
  hasNews = false;
}
