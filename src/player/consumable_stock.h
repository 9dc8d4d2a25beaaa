#pragma once
#include "engine/cooldown.h"
#include "net/synced_list.h"
#include "persistence/item_list.h"

// What a player uses up, often several times a second. The server counts for itself and tells the
// owner now and then: a change of ten or more pieces at once, smaller ones together, 0.6 seconds
// after the last word.
class ConsumableStock {
 public:
  enum Kind { Ammo, Equipment, Harpoons, Rockets };
  explicit ConsumableStock(NetComponent* owner)
      : shown{List(owner), List(owner), List(owner), List(owner)} {}

  // On the server the truth, on the owner's client what it was last told.
  const ItemList& Items(Kind kind) const;
  int Count(Kind kind, std::string_view itemId) const { return CountOf(Items(kind), itemId); }

  // On the server.
  void Add(Kind kind, const std::string& itemId, int quantity);
  bool Take(Kind kind, std::string_view itemId, int quantity);     // all or nothing
  int TakeUpTo(Kind kind, std::string_view itemId, int quantity);  // how many it took
  void Replace(Kind kind, const ItemList& items);

  void TellOwnerSoon() { word = {}; }  // at the end of this frame
  void TellOwnerWhenDue();             // once a frame

 private:
  using List = SyncedList<InventoryItemData>;
  void OnChange(int quantity);

  ItemList held[4];
  List shown[4];
  bool hasNews = false;
  Cooldown word;
};
