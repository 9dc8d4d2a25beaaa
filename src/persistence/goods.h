#pragma once
#include "persistence/item_list.h"
#include "persistence/player_state.h"

// What a player pays or receives at once:
//
//   Goods{.gold = 5000, .items = {{&PlayerState::ammoItems, "ammo_flares", 500}}}
//
// Quests and the level are not paid but set.
struct Goods {
  struct Item {
    ItemList PlayerState::*list;
    std::string itemId;
    int32_t quantity;

    bool operator==(const Item&) const = default;
  };

  int64_t gold = 0, pearls = 0, exp = 0;
  std::vector<Item> items;
  int64_t pirates = 0, piratesLevel2 = 0;  // in storage
  int64_t premiumSeconds = 0;              // from now, or from the end of a running premium
  std::vector<int32_t> elites;             // their levels
  std::vector<QuestSaveData> quests;       // as they are from now on
  int32_t playerLevel = 0;                 // from now on; 0: as before

  bool IsNegative() const;  // some amount is
  Goods& operator+=(const Goods& more);
  bool operator==(const Goods&) const = default;

  bool AreIn(const PlayerState& player) const;
  bool FitInto(const PlayerState& player) const;  // what AddTo adds to a full purse is lost
  void AddTo(PlayerState& player) const;
  void TakeFrom(PlayerState& player) const;
};
