#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "persistence/goods.h"

// What a reward is that the database describes, as in "ammo", "ammo_flares", 500. None for types
// that nobody knows; items needn't be for sale.
std::optional<Goods> RewardGoods(std::string_view type, const std::string& key, int quantity);
