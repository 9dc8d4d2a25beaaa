/*
 * Plain records with which a client asks for battle point standings and the hall of fame, and in
 * which the rows and the player's own place come back.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Battle points and the hall of fame. Ranks count from 1; 0 = not ranked.

struct BattlePointsRequestMessage {};
struct BattlePointsLeaderboardRequestMessage {
  int limit = 0;
};
struct BattlePointsUpdateMessage {
  int64_t battlePoints = 0;
  int rankIndex = 0, medalSpriteId = 0;
  int gained = 0;  // just now
};

struct BattlePointsLeaderboardEntry {
  int rank = 0;
  std::optional<std::string> playerName;
  int64_t battlePoints = 0;
  int rankIndex = 0, medalSpriteId = 0;
};
struct BattlePointsLeaderboardResponseMessage {
  std::optional<std::vector<BattlePointsLeaderboardEntry>> entries;
};

struct HallOfFameRequestMessage {
  int filterIndex = 0;  // which list, 0 to 6
  int periodIndex = 0;
};
struct HallOfFameMyRankRequestMessage {};

struct HallOfFameEntry {
  int rank = 0;
  std::optional<std::string> playerName, guildTag;
  int64_t amount = 0;
  int medalIndex = 0;
};
struct HallOfFameResponseMessage {
  std::optional<std::vector<HallOfFameEntry>> topEntries;
  // A list of its own, because a player far down the ranking is not among topEntries.
  std::optional<std::vector<HallOfFameEntry>> nearEntries;  // around the player's own
  int myRank = 0;
  int64_t myAmount = 0;
  int secondsUntilNextRefresh = 0;
};
struct HallOfFameMyRankResponseMessage {
  int64_t totalPoints = 0;
  int currentMedal = 0, myRank = 0;
  std::optional<std::string> formulaText;
  // Held by value, so three rows travel even where the player has no neighbour; a row left at its
  // defaults has rank 0 and no name.
  HallOfFameEntry prevEntry, selfEntry, nextEntry;
  int64_t pointsNeededForNextRank = 0, pointsAheadOfBehind = 0;
  int bestRank = 0;
  std::optional<std::string> bestRankDate;
};
