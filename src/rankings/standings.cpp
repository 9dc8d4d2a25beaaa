/*
 * Reads players and guilds from the database and sorts the players once for each ranking. The
 * players are kept by id, which makes Find a binary search and gives equals a fixed order in the
 * rankings. The rankings hold only pointers into that list, so it must neither move nor change
 * while they are in use.
 */
#include "rankings/standings.h"

#include <algorithm>

#include "engine/text.h"
#include "persistence/database.h"

int64_t RankedPlayer::TotalPoints() const {
  const int64_t whole = total / sharesOfPoint, rest = total % sharesOfPoint * 2;
  return whole + (rest > sharesOfPoint || (rest == sharesOfPoint && whole % 2 != 0));
}

Ranking::Ranking(const std::vector<RankedPlayer>& all, Value value) : value(value) {
  players.reserve(all.size());
  for (const RankedPlayer& player : all) players.push_back(&player);
  // Stable, so players with equal values keep the order they came in, by id. PlaceOf searches by
  // that same order.
  std::ranges::stable_sort(players, std::greater(), [=](auto* player) { return player->*value; });
}

// Finds the first who is not better. With the values 9, 7, 7, 3 both players with 7 get 1, so
// equals share a rank.
size_t Ranking::CountBetterThan(const RankedPlayer& player) const {
  return std::ranges::lower_bound(players, player.*value, std::greater(),
                                  [this](auto* other) { return other->*value; }) -
         players.begin();
}

size_t Ranking::PlaceOf(const RankedPlayer& player) const {
  const auto place = [this](const RankedPlayer& of) {
    // The value is negated so that an ascending search fits the descending order, with the lower
    // id first among equals. With 9, 7 (id 4) and 7 (id 8), id 8 has place 2. A player who isn't
    // in the list gets the place where he would stand.
    return std::pair(-(of.*value), of.playerId);
  };
  return std::ranges::lower_bound(players, place(player), {},
                                  [&](auto* other) { return place(*other); }) -
         players.begin();
}

// A player without an account row is left out, while one without a best rank stays in and gets
// zeros for it.
std::vector<RankedPlayer> ReadRankedPlayers(DatabaseConnection& db, std::string_view condition) {
  std::vector<RankedPlayer> players;
  for (const auto& row : db.Select(
           Concat("SELECT pd.player_id, username, exp, npc_kills, player_kills, monster_kills, "
                  "boarding_count, pvp_damage_total, elite_points, player_level, "
                  "DATEDIFF(NOW(), created_at) AS days, best_rank, achieved_at FROM player_data pd "
                  "JOIN accounts ON accounts.id = pd.player_id LEFT JOIN player_best_rank best ON "
                  "best.player_id = pd.player_id WHERE ",
                  condition, " ORDER BY pd.player_id LIMIT 10000"))) {
    RankedPlayer player{
        .playerId = row.Get<int>("player_id"),
        .name = row.Get<std::string>("username"),
        .exp = row.Get<int64_t>("exp"),
        .npcKills = row.Get<int64_t>("npc_kills"),
        .playerKills = row.Get<int64_t>("player_kills"),
        .monsterKills = row.Get<int64_t>("monster_kills"),
        .boardings = row.Get<int64_t>("boarding_count"),
        .pvpDamage = row.Get<int64_t>("pvp_damage_total"),
        .elitePoints = row.Get<int64_t>("elite_points"),
        .level = row.Get<int64_t>("player_level"),
        .days = row.Get<int64_t>("days"),
        .best = {
            row.Get<int>("best_rank", 0),
            row.Get<std::chrono::local_seconds>("achieved_at", {}).time_since_epoch().count()}};
    constexpr int64_t point = RankedPlayer::sharesOfPoint;
    // A share is small enough for whole factors: 3 for each point of damage, 120 for an elite
    // point, 400 for one of experience. Level 2 after 10 days with 3,000 experience makes 200 + 50
    // + 2 = 252 points. Kills and boardings don't enter the total.
    player.total = player.pvpDamage * (point / 200'000) + player.elitePoints * (point / 5'000) +
                   player.exp * (point / 1'500) + (player.level * 100 + player.days * 5) * point;
    players.push_back(std::move(player));
  }
  return players;
}

static std::vector<RankedGuild> ReadGuilds(DatabaseConnection& db) {
  std::vector<RankedGuild> guilds;
  for (const auto& row : db.Select(
           "SELECT guild_id, name, SUM(exp) AS total FROM guild_members JOIN guilds ON guilds.id = "
           "guild_id JOIN player_data USING (player_id) GROUP BY guild_id ORDER BY total DESC"))
    guilds.push_back(
        {row.Get<int>("guild_id"), row.Get<std::string>("name"), row.Get<int64_t>("total")});
  return guilds;
}

// In blocks: the rows of an answer need several times the memory.
static std::vector<RankedPlayer> ReadAllPlayers(DatabaseConnection& db) {
  std::vector<RankedPlayer> players;
  // Each block starts behind the last id of the one before, and an empty block ends the loop.
  // 25,000 players take four reads, the last one empty. The 1 only lets the loop begin.
  for (size_t count = 1; count > 0;) {
    const int last = players.empty() ? 0 : players.back().playerId;
    auto next = ReadRankedPlayers(db, Concat("pd.player_id > ", last));
    count = next.size();
    std::ranges::move(next, std::back_inserter(players));
  }
  return players;
}

// The list of players is declared before the rankings and so is complete when they take their
// pointers into it.
Standings::Standings(DatabaseConnection& db)
    : players(ReadAllPlayers(db)), guilds(ReadGuilds(db)) {}

const RankedPlayer* Standings::Find(int playerId) const {
  const auto found = std::ranges::lower_bound(players, playerId, {}, &RankedPlayer::playerId);
  return found != players.end() && found->playerId == playerId ? &*found : nullptr;
}
