#pragma once
#include <string>
#include <string_view>

#include "client/kit/tooltip.h"

struct Item;

// How an item stands with the own ship, for the hotbar and the lists of the combat bar.
struct ItemUse {
  // What using it means.
  enum Meaning {
    Order,   // it works at once
    Choice,  // a weapon takes it from now on
    Switch   // it helps until it is switched off
  } meaning = Order;
  int count = 0;                    // that the player has
  bool isOn = false;                // chosen or switched on
  float timeLeft = 0;               // seconds that it is still at work
  float wait = 0, longestWait = 1;  // seconds until it can be used again

  // Its name and what it does, in a few words; the shop tells more.
  static Tip Explain(const Item& item);
  static ItemUse Of(std::string_view itemId);  // without a ship there is nothing
  static void Begin(const std::string& itemId);
};
