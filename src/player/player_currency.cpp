/*
 * Keeps the balances on the server. Gains and states taken over both run through Change, which
 * notes the time, adds without overflow and reports unusually large gains. Apply bypasses it,
 * because loading a balance is not a gain.
 */
#include "player/player_currency.h"

#include <algorithm>

#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "market/currency_suspicions.h"
#include "net/connection.h"
#include "persistence/goods.h"
#include "persistence/player_save.h"
#include "world/ship_identity.h"

static const Registered<PlayerCurrency> registered;

static constexpr int suspiciousGain = 50000, suspiciousPearls = 500;

void PlayerCurrency::RemoveGold(int amount) {
  // A price above the balance takes what is there: 30 less 50 leaves 0.
  if (ServerOnly()) gold = std::max(gold - amount, 0);
}
void PlayerCurrency::RemovePearls(int amount) {
  if (ServerOnly()) pearls = std::max(pearls - amount, 0);
}

void PlayerCurrency::Change(int moreGold, int morePearls, int moreExp, bool isGain) {
  if (!ServerOnly()) return;
  const double now = GetWorld().time;
  // Noted for losses as well, since any sudden change of a balance counts.
  if (moreGold || morePearls) lastLegitimateRewardTime = now;
  if (moreExp) lastLegitimateExpTime = now;
  gold = AddSaturated(+gold, moreGold);
  pearls = AddSaturated(+pearls, morePearls);
  exp = AddSaturated(+exp, moreExp);
  if (!isGain) return;
  // Checked after adding, so the report carries the balance with the gain in it.
  if (moreGold >= suspiciousGain) ReportGain("gold", moreGold, gold);
  if (morePearls >= suspiciousPearls) ReportGain("pearls", morePearls, pearls);
}

void PlayerCurrency::Receive(int moreGold, int morePearls, int moreExp) {
  Change(moreGold, morePearls, moreExp, true);
}

void PlayerCurrency::ReportGain(const char* currency, int amount, int balance) const {
  const auto* ship = Get<ShipIdentity>();
  // Without a player id there is nobody to report on.
  if (!ship || ship->playerId <= 0) return;
  CurrencySuspicionEvent event;
  event.playerId = ship->playerId;
  if (Owner()) event.username = ship->playerName;
  // Gold is reported only from 50000 on, so it is always a large gain. Pearls are reported from
  // 500 on, and below 50000 they count as a fast one.
  event.kind = amount >= suspiciousGain ? "large_gain" : "fast_gain";
  event.currency = currency;
  event.amountDelta = amount;
  event.currentAmount = balance;
  event.details = Concat('+', FormatGrouped(amount), ' ', currency, " from game server event");
  ReportCurrencySuspicion(std::move(event));
}

void PlayerCurrency::Apply(const PlayerState& stored) {
  if (!ServerOnly()) return;
  gold = stored.gold;
  pearls = stored.pearls;
  exp = stored.exp;
  // Loading changes the balance and may move the ship, so it counts as a reward and a teleport at
  // this moment.
  lastLegitimateRewardTime = lastLegitimateTeleportTime = GetWorld().time;
}

void PlayerCurrency::AddTo(PlayerSavePayload& player) const {
  player.gold = gold;
  player.pearls = pearls;
  player.exp = exp;
}

bool PlayerCurrency::Keeps(const Goods& goods) const {
  return goods.gold || goods.pearls || goods.exp;
}

void PlayerCurrency::TakeOver(const PlayerState& player, bool isGain) {
  // Turns the new balances into differences: from 300 gold to 500 is a change of 200, and to 100
  // one of -200.
  Change(player.gold - gold, player.pearls - pearls, player.exp - exp, isGain);
}
