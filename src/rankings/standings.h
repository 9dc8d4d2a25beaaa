#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class DatabaseConnection;

struct BestRank {
  int rank = 0;  // 0: none yet
  int64_t achievedAt = 0;
};

// A player's deeds, as the hall of fame counts them.
struct RankedPlayer {
  int playerId = 0;
  std::string name;
  int64_t exp = 0, npcKills = 0, playerKills = 0, monsterKills = 0, boardings = 0, pvpDamage = 0;
  int64_t elitePoints = 0, level = 1, days = 0;  // since the registration
  int64_t total = 0;                             // of all this, in shares of a point

  BestRank best;  // of those that the player has been shown

  static constexpr int64_t sharesOfPoint = 600'000;  // so that each part is a whole number of them
  int64_t TotalPoints() const;                       // a half goes to the even neighbour
};

struct RankedGuild {
  int id = 0;
  std::string name;
  int64_t exp = 0;
};

// All players in one order, the best first.
class Ranking {
 public:
  using Value = int64_t RankedPlayer::*;
  Ranking(const std::vector<RankedPlayer>& players, Value value);

  size_t size() const { return players.size(); }
  const RankedPlayer& operator[](size_t place) const { return *players[place]; }
  int64_t ValueOf(const RankedPlayer& player) const { return player.*value; }
  size_t PlaceOf(const RankedPlayer& player) const;  // from 0; equals stand one behind the other
  size_t CountBetterThan(const RankedPlayer& player) const;

 private:
  Value value;
  std::vector<const RankedPlayer*> players;
};

// Who had done what when the database was read.
struct Standings {
  explicit Standings(DatabaseConnection& db);
  Standings(const Standings&) = delete;

  const RankedPlayer* Find(int playerId) const;  // none if he came later

  const std::vector<RankedPlayer> players;  // by their ids
  const std::vector<RankedGuild> guilds;    // the best first
  const Ranking total{players, &RankedPlayer::total}, exp{players, &RankedPlayer::exp},
      npcKills{players, &RankedPlayer::npcKills}, playerKills{players, &RankedPlayer::playerKills},
      monsterKills{players, &RankedPlayer::monsterKills},
      boardings{players, &RankedPlayer::boardings}, pvpDamage{players, &RankedPlayer::pvpDamage};
};

// Those to whom the condition applies, by their ids; 10,000 at most.
std::vector<RankedPlayer> ReadRankedPlayers(DatabaseConnection& db, std::string_view condition);
