/*
 * Loads shared icons from fixed paths, and the icons of items from the path that the item itself
 * names.
 */
#pragma once
#include "engine/draw/sprite.h"
#include "market/item.h"

// Pictures that several screens share.
class UIIconFactory {
 public:
  static Sprite GoldIcon() { return Sprites::Load("UIIcons/gold"); }
  static Sprite PearlIcon() { return Sprites::Load("UIIcons/pearl"); }
  static Sprite MarketBtnIcon() { return Sprites::Load("UI/menu_market"); }
  static Sprite InventoryBtnIcon() { return Sprites::Load("UI/menu_ship"); }
  static Sprite GetCannonIcon(std::string_view itemId) { return IconOf(itemId); }
  static Sprite GetSailIcon(std::string_view sailId) { return IconOf(sailId); }

 private:
  static Sprite IconOf(std::string_view itemId) {  // none for an unknown item
    // An unknown id has no path to load, so the empty sprite is returned without reading the item.
    const Item* item = Item::Find(itemId);
    return item ? Sprites::Load(item->iconSpritePath) : Sprite();
  }
};
