/*
 * Checks bundles of goods and moves them into and out of a player's state. One table pairs the
 * plain amounts with the balances they change, and the methods loop over it, then treat items,
 * premium time and the rest separately. Ask AreIn before TakeFrom, which doesn't refuse a shortage
 * of gold or items but takes what is there.
 */
#include "persistence/goods.h"

#include <algorithm>

#include "engine/clock.h"

namespace {
struct Amount {
  int64_t Goods::*amount;
  int32_t PlayerState::*balance;
};
// An amount without a row here would be passed over by the checks, the sums and the transfers
// alike.
constexpr Amount amounts[] = {
    {&Goods::gold, &PlayerState::gold},
    {&Goods::pearls, &PlayerState::pearls},
    {&Goods::exp, &PlayerState::exp},
    {&Goods::pirates, &PlayerState::pirateStorage},
    {&Goods::piratesLevel2, &PlayerState::pirateLevel2Storage},
};

bool Contains(const std::vector<int32_t>& levels, int32_t level) {
  return std::find(levels.begin(), levels.end(), level) != levels.end();
}
}  // namespace

bool Goods::IsNegative() const {
  return premiumSeconds < 0 ||
         std::any_of(std::begin(amounts), std::end(amounts),
                     [&](const Amount& each) { return this->*each.amount < 0; }) ||
         std::any_of(items.begin(), items.end(),
                     [](const Item& item) { return item.quantity < 0; });
}

Goods& Goods::operator+=(const Goods& more) {
  for (auto [amount, balance] : amounts) this->*amount = AddSaturated(this->*amount, more.*amount);
  premiumSeconds = AddSaturated(premiumSeconds, more.premiumSeconds);
  // Entries are appended without merging, so one item may stand in the list twice.
  items.insert(items.end(), more.items.begin(), more.items.end());
  elites.insert(elites.end(), more.elites.begin(), more.elites.end());
  quests.insert(quests.end(), more.quests.begin(), more.quests.end());
  if (more.playerLevel) playerLevel = more.playerLevel;
  return *this;
}

bool Goods::AreIn(const PlayerState& player) const {
  for (const Amount& each : amounts) {
    const int64_t amount = this->*each.amount;
    if (amount > 0 && amount > player.*each.balance) return false;
  }
  // Two entries of 300 against a stock of 500 would each pass alone; taking them from a copy
  // leaves 200 after the first, and the second fails.
  PlayerState left = player;  // an item may be named more than once
  for (const auto& [list, itemId, quantity] : items)
    if (quantity > 0 && !TakeItems(left.*list, itemId, quantity)) return false;
  return (premiumSeconds == 0 || player.premiumUntilUnix - UtcSeconds() >= premiumSeconds) &&
         std::all_of(elites.begin(), elites.end(),
                     [&](int32_t level) { return Contains(player.ownedElites, level); });
}

// Looks at the plain amounts only. The room is computed in 64 bits: a balance of 2147483000 leaves
// 647.
bool Goods::FitInto(const PlayerState& player) const {
  return std::all_of(std::begin(amounts), std::end(amounts), [&](const Amount& each) {
    return this->*each.amount <= int64_t(INT32_MAX) - player.*each.balance;
  });
}

void Goods::AddTo(PlayerState& player) const {
  for (auto [amount, balance] : amounts)
    player.*balance = AddSaturated(player.*balance, this->*amount);
  for (const auto& [list, itemId, quantity] : items) AddItems(player.*list, itemId, quantity);
  // An expired premium starts from now, a running one is extended. At time 1000, 3600 seconds give
  // 4600 if it ended at 400, and 5600 if it runs until 2000.
  if (premiumSeconds > 0)
    player.premiumUntilUnix =
        AddSaturated(std::max(UtcSeconds(), player.premiumUntilUnix), premiumSeconds);
  for (int32_t level : elites)
    if (!Contains(player.ownedElites, level)) player.ownedElites.push_back(level);
  for (const auto& quest : quests) {
    // Removing the old entry first keeps one per quest, and of two in the same bundle the later
    // wins.
    std::erase_if(player.questData,
                  [&](const QuestSaveData& old) { return old.questId == quest.questId; });
    player.questData.push_back(quest);
  }
  if (playerLevel > 0) player.playerLevel = playerLevel;
}

void Goods::TakeFrom(PlayerState& player) const {
  for (auto [amount, balance] : amounts)
    if (this->*amount > 0)
      player.*balance = int32_t(std::max<int64_t>(player.*balance - this->*amount, 0));
  for (const auto& [list, itemId, quantity] : items) TakeUpTo(player.*list, itemId, quantity);
  player.premiumUntilUnix -= premiumSeconds;
  for (int32_t level : elites) std::erase(player.ownedElites, level);
}
