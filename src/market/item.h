#pragma once
#include <span>
#include <string>
#include <string_view>

// In the order in which the shop shows them.
enum class ItemKind {
  Cannon,
  Ammo,
  Sail,
  Pirate,
  Crew,
  Elite,
  Booster,
  Harpoon,
  Rocket,
  Equipment
};

// What a player reads and sees of something that he can own, in the same words in the shop, the
// ship menu, the auctions, on the hotbar and in tips. It is made from ItemCatalogue and EliteDef,
// where the rules find their figures.
//   if (const Item* item = Item::Find(slot.itemId))
//   icon.Picture(Sprites::Load(item->iconSpritePath));
struct Item {
  ItemKind kind;
  std::string id, displayName;  // an elite ship's id is "elite_" and its level
  int goldCost = 0, pearlsCost = 0, elitePointsCost = 0;  // 0: not asked in that currency
  int lotSize = 1;                                        // how many pieces that buys
  std::string iconSpritePath;
  std::string text;  // what it does; follows a line with the amount that the player owns

  std::string Effect() const;  // what matters most in the text, in a line

  // None for an unknown id. Cheap enough for every frame, as the next one.
  static const Item* Find(std::string_view id);
  static std::span<const Item> All(ItemKind kind);

  bool operator==(const Item&) const = default;
};
