/*
 * Works out in memory what a deal does to its players and writes it at the end. The constructor
 * takes the payments and Give adds goods, both through Read, which loads a player on first use and
 * keeps the loaded state beside the changed one, so that Store can write the difference.
 */
#include "persistence/deal.h"

#include "persistence/player_load.h"

Deal::Deal(DatabaseConnection& db, const std::map<int, Goods>& pays) : db(db) {
  for (const auto& [playerId, goods] : pays) {
    // Creates an empty entry, which admits a player who pays nothing to Read and Give.
    gets[playerId];
    if (goods == Goods()) continue;
    if (!goods.AreIn(StateOf(playerId))) throw Refusal(CannotPay);
    goods.TakeFrom(Read(playerId));
  }
}

PlayerSavePayload& Deal::Read(int playerId) {
  if (!gets.contains(playerId)) throw std::logic_error("the player has no part in the deal");
  const auto [found, isNew] = players.try_emplace(playerId);
  auto& [now, before] = found->second;
  if (isNew) {
    static_cast<PlayerState&>(now) = before = ReadPlayer(db, playerId);
    now.playerId = playerId;
  }
  return now;
}

const PlayerState& Deal::StateOf(int playerId) { return Read(playerId); }

void Deal::Give(int playerId, const Goods& goods) {
  if (goods.IsNegative()) throw std::invalid_argument("an amount is negative");
  goods.AddTo(Read(playerId));
  gets[playerId] += goods;
}

void Deal::Store() const {
  for (const auto& [playerId, player] : players) WriteChanges(db, player.now, player.before);
}
