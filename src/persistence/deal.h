#pragma once
#include <functional>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <variant>

#include "persistence/database.h"
#include "persistence/goods.h"
#include "persistence/player_save.h"

// The saving door, for all that must happen whole or not at all: who takes part and what each pays,
// then what happens in the database, then the answer. A leader sends a member gold from the
// treasury:
//
//   database.Settle(
//       "Guild payment", {{memberId, {}}},
//       [=](Deal& deal) {
//         const Goods payment{.gold = amount};
//         if (!payment.FitInto(deal.StateOf(memberId))) throw Refusal("The purse is full!");
//         if (!deal.db.Execute("UPDATE guilds SET treasury = treasury - @gold "
//                              "WHERE id=@id AND treasury >= @gold",
//                              {{"gold", amount}, {"id", guildId}}))
//           throw Refusal("Treasury does not have enough gold!");
//         deal.Give(memberId, payment);
//       },
//       [=](const DealResult<>& result) {
//         Answer(leader, result ? "Gold sent!" : result.RefusalOr("Error!"));
//       });
//
// A donation names what the player pays, {{donorId, {.gold = amount}}}, and gives nobody anything.
//
// - Players may be online, offline at sea, loading or gone. Those named need not gain or pay; what
//   happens to them keeps its place among their saves, and their deals come one after the other.
// - What a player pays leaves the purse at once, so that nobody spends it twice, and comes back
//   with a refusal. Who can't pay is refused: "Not enough gold/pearls!" If it turns out to cost
//   less, Give returns the rest.
// - The middle part runs on another thread, perhaps more than once, in a transaction of which only
//   the last run counts. It holds copies, never objects. Each statement sees what others have
//   committed by then; what must not change before the end is read with FOR UPDATE.
// - What it returns reaches the last part on the main thread, after the commit. While the database
//   is away that takes its time. The players may have left by then.
class Deal {
 public:
  static constexpr char CannotPay[] = "Not enough gold/pearls!";

  DatabaseConnection& db;

  // All that is stored of the player, without what is paid and with what was given here.
  const PlayerState& StateOf(int playerId);
  void Give(int playerId, const Goods& goods);

 private:
  friend class PlayerLedger;
  Deal(DatabaseConnection& db, const std::map<int, Goods>& pays);
  PlayerSavePayload& Read(int playerId);
  void Store() const;

  struct Player {
    PlayerSavePayload now;
    PlayerState before;
  };
  std::map<int, Player> players;  // as far as they were asked for
  std::map<int, Goods> gets;
};

// Thrown in a deal: nothing has changed, and this is what the player reads.
struct Refusal : std::runtime_error {
  using runtime_error::runtime_error;
};

// What a deal returned, or nothing if it has changed nothing.
template <class T = std::monostate>
struct DealResult : std::optional<T> {
  std::string refusal;  // empty: the database failed, which is logged

  std::string RefusalOr(std::string_view text) const {
    return refusal.empty() ? std::string(text) : refusal;
  }
};

// A deal on its way through the ledger.
struct OpenDeal {
  std::string name;
  std::map<int, Goods> pays;  // by player
  std::function<void(Deal&)> work;
  std::function<void(const OpenDeal&)> answer;  // for the main thread

  // The ledger's mutex guards these until the end.
  bool isSettled = false;
  std::map<int, Goods> gets;
  std::string refusal;

  // What is missing from a ship that has paid.
  const Goods& OwedTo(int playerId) const { return (isSettled ? gets : pays).at(playerId); }
};
