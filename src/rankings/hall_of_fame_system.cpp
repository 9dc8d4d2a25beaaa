/*
 * Ranks the players from standings that are read from the database again and again, and answers
 * requests for lists and for a player's own rank. Two snapshots are kept: the latest one serves
 * ranks and medals, and the listed one, changed half-hourly, serves the lists. A player missing
 * from the latest snapshot is read singly and placed against it. Best ranks are improved in memory
 * when a player's rank is asked for and saved in batches.
 */
#include "rankings/hall_of_fame_system.h"

#include <algorithm>
#include <cmath>

#include "engine/clock.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "guilds/guild_system.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "world/player_connection_index.h"
#include "world/ship_identity.h"

static const Registered<HallOfFameSystem> registered;

static constexpr double readPause = 50, retryPause = 60, listPause = 1800;
static constexpr size_t mostRows = 100;

static DatabaseManager& Database() { return *World::Current().FindFirst<DatabaseManager>(); }

int HallOfFameSystem::GetMedalForRank(int rank) {
  static constexpr int lastRanks[] = {1,   5,   11,  21,  36,  56,  86,  121, 161,
                                      206, 256, 311, 371, 436, 506, 581, 661, 746};
  constexpr int best = std::size(lastRanks);
  // The search finds the first group whose last rank is not below this one, and better groups give
  // higher medals. Rank 1 gives 18, ranks 2 to 5 give 17, rank 746 gives 1, and from 747 on there
  // is none, 0.
  return rank <= 0 ? 0 : best - int(std::ranges::lower_bound(lastRanks, rank) - lastRanks);
}

static void ShowMedal(int playerId, int rank) {
  Connection* client = PlayerConnectionIndex::GetOnlineConnectionByPlayerId(playerId);
  if (!client) return;
  auto& ship = *client->Player()->Get<ShipIdentity>();
  const int medal = HallOfFameSystem::GetMedalForRank(rank);
  if (ship.medalIndex != medal) ship.SetMedalIndex(medal);
}

void HallOfFameSystem::OnStart() {
  NetServer& net = NetServer::Current();
  net.Handle<HallOfFameRequestMessage>(
      *this, [this](Connection& client, HallOfFameRequestMessage& request) {
        // Until the first standings are in there is no list to answer from. Such a request is
        // dropped without using up the cooldown.
        if (!listed || !client.cooldowns["hallOfFame.list"].TryBegin(1)) return;
        const int playerId = ShipIdentity::PlayerIdOf(*client.Player());
        client.Send(ListReply(request.filterIndex, playerId));
        LoadPlayerMedal(playerId);
      });
  net.Handle<HallOfFameMyRankRequestMessage>(
      *this, [this](Connection& client, HallOfFameMyRankRequestMessage&) {
        if (!client.cooldowns["hallOfFame.rank"].TryBegin(1)) return;
        // The player may have to be read from the database first, and the client can be gone by
        // then, hence the reference that is checked before use.
        WithPlayer(ShipIdentity::PlayerIdOf(*client.Player()),
                   [this, client = Ref(client)](const RankedPlayer& player) {
                     if (!client) return;
                     const auto reply = RankReply(player);
                     client->Send(reply);
                     ShowMedal(player.playerId, reply.myRank);
                   });
      });
}

void HallOfFameSystem::OnUpdate() {
  if (!isReading && GetWorld().time >= nextRead) ReadStandings();
  // The cooldown is tried just when something is unsaved, and gathers the changes of a second into
  // one save.
  if (!unsavedBestRanks.empty() && savingBestRanks.TryBegin(1)) SaveBestRanks();
}

void HallOfFameSystem::ReadStandings() {
  isReading = true;
  Database().Ask(
      "Hall of fame: ",
      [](DatabaseConnection& db) -> std::shared_ptr<const Standings> {
        return std::make_shared<Standings>(db);
      },
      [this](std::optional<std::shared_ptr<const Standings>> standings) {
        isReading = false;
        // Holds for a failed read. After a good one, Receive sets its own, usually earlier time.
        nextRead = GetWorld().time + retryPause;
        if (standings) Receive(*std::move(standings));
      });
}

// To free a hundred thousand players would hold up a frame.
static void Replace(std::shared_ptr<const Standings>& old, std::shared_ptr<const Standings> next) {
  // The old pointer moves into the job and is released with it. While the latest and the listed
  // standings are the same snapshot, giving up one pointer frees nothing.
  Workers().Run([freed = std::exchange(old, std::move(next))] {});
}

void HallOfFameSystem::Receive(std::shared_ptr<const Standings> standings) {
  const double now = GetWorld().time;
  // Has to be noted before the replacement, after which there is a latest one in any case.
  const bool isFirst = !latest;
  Replace(latest, std::move(standings));
  if (now >= nextLists) {
    Replace(listed, latest);
    nextLists = now + listPause;
  }
  // The next read is brought forward to the moment the lists are due: with 20 seconds left it
  // comes in 20, not 50, so the lists change with new standings.
  nextRead = std::min(now + readPause, nextLists);
  // Players who came before the first standings got no medal, since WithPlayer does nothing until
  // then.
  if (isFirst)
    NetServer::Current().ForEachConnection([this](Connection& client) {
      if (client.Player()) LoadPlayerMedal(ShipIdentity::PlayerIdOf(*client.Player()));
    });
}

// Calls use at once if the player is in the latest standings, or later if a database read is
// needed. It isn't called at all before the first standings or for a player the database doesn't
// know. When it runs, latest is set, which RankOf and RankReply rely on.
void HallOfFameSystem::WithPlayer(int playerId, std::function<void(const RankedPlayer&)> use) {
  if (!latest) return;
  if (const RankedPlayer* player = latest->Find(playerId)) return use(*player);
  Database().Ask(
      "Hall of fame: ",
      [playerId](DatabaseConnection& db) {
        return ReadRankedPlayers(db, Concat("pd.player_id = ", playerId));
      },
      [=, this](const std::optional<std::vector<RankedPlayer>>& players) {
        // The retry starts over from the top, so it may find the player in newer standings and
        // need no read.
        if (!players) After(retryPause, [=, this] { WithPlayer(playerId, use); });
        if (players && !players->empty()) use(players->front());
      });
}

void HallOfFameSystem::LoadPlayerMedal(int playerId) {
  WithPlayer(playerId,
             [this](const RankedPlayer& player) { ShowMedal(player.playerId, RankOf(player)); });
}

int HallOfFameSystem::RankOf(const RankedPlayer& player) const {
  // This works for a player outside the snapshot too, as it counts those who are better. Nobody
  // better gives rank 1.
  return int(latest->total.CountBetterThan(player)) + 1;
}

// Each share is divided in whole numbers and rounded down by itself: 4,000 EXP ÷ 1,500 counts as
// 2. The text explains the total, while the number sent comes from TotalPoints.
static std::string ExplainTotal(const RankedPlayer& player) {
  const auto share = [](const char* name, int64_t amount, int64_t divisor) {
    return Concat(name, " (", FormatGrouped(amount), ") ÷ ", FormatGrouped(divisor), " = ",
                  FormatGrouped(amount / divisor), '\n');
  };
  const auto times = [](const char* name, int64_t amount, int64_t factor) {
    return Concat(name, " (", amount, ") × ", factor, " = ", FormatGrouped(amount * factor));
  };
  return Concat(share("Pirate Damage", player.pvpDamage, 200'000),
                share("Elite Points", player.elitePoints, 5'000), share("EXP", player.exp, 1'500),
                times("Level", player.level, 100), '\n',
                times("Days since registration", player.days, 5));
}

HallOfFameMyRankResponseMessage HallOfFameSystem::RankReply(const RankedPlayer& player) {
  const Ranking& all = latest->total;
  const size_t better = all.CountBetterThan(player);
  const int rank = int(better) + 1;
  const auto entry = [](const RankedPlayer& of, int at) {
    return HallOfFameEntry{at, of.name, "", of.TotalPoints(), GetMedalForRank(at)};
  };
  HallOfFameMyRankResponseMessage reply{.totalPoints = player.TotalPoints(),
                                        .currentMedal = GetMedalForRank(rank),
                                        .myRank = rank,
                                        .formulaText = ExplainTotal(player),
                                        .selfEntry = entry(player, rank)};
  if (better > 0) {
    reply.prevEntry = entry(all[better - 1], rank - 1);
    // One more than the gap, to pass the player ahead and not just draw level: 480 against 500
    // needs 21.
    reply.pointsNeededForNextRank = reply.prevEntry.amount - reply.totalPoints + 1;
  }
  // Of equals, another one stands behind.
  const size_t behind =
      better < all.size() && all[better].playerId == player.playerId ? better + 1 : better;
  // If the first one not better is the player, the next is taken: with 4 better, place 4 is the
  // player's own and place 5 stands behind. A player who isn't in the snapshot, or an equal who
  // comes first, leaves place 4 itself. With nobody behind, the entry keeps its defaults.
  if (behind < all.size()) {
    reply.nextEntry = entry(all[behind], rank + 1);
    reply.pointsAheadOfBehind = reply.totalPoints - reply.nextEntry.amount;
  }
  // This may record a new best rank, so answering the request also changes what is to be saved.
  const BestRank best = BestOf(player, rank);
  reply.bestRank = best.rank;
  reply.bestRankDate = FormatUtcTime(best.achievedAt, DayMonthYear);
  return reply;
}

HallOfFameResponseMessage HallOfFameSystem::ListReply(int category, int playerId) const {
  // The client's category is the index here, so the order matters. The empty place at 1 leads to
  // the guilds' list below.
  static constexpr const Ranking Standings::*rankings[] = {
      &Standings::exp,          nullptr,  // that of the guilds is no ranking of players
      &Standings::npcKills,     &Standings::playerKills,
      &Standings::monsterKills, &Standings::boardings,
      &Standings::pvpDamage};
  const bool isKnown = category >= 0 && category < std::ssize(rankings);
  // A category out of range falls back to the ranking by exp.
  const auto list = rankings[isKnown ? category : 0];

  // When the lists are due but the read is still under way, the difference is negative and is
  // raised to 0. A part of a second is rounded up, so 0.2 is sent as 1.
  const double secondsLeft = std::max(nextLists - GetWorld().time, 0.0);
  HallOfFameResponseMessage reply{.nearEntries = std::vector<HallOfFameEntry>(),
                                  .secondsUntilNextRefresh = int(std::ceil(secondsLeft))};
  // Serves players and guilds alike. A place equal to the size of the ranking means not listed,
  // and then just the top rows are filled.
  const auto fill = [&](const auto& ranking, size_t ownPlace, const auto& valueOf) {
    const auto rows = [&](size_t first, size_t count) {
      std::vector<HallOfFameEntry> entries;
      for (size_t place = first; place < std::min(first + count, ranking.size()); ++place)
        entries.push_back({int(place) + 1, ranking[place].name, "", valueOf(ranking[place])});
      return entries;
    };
    reply.topEntries = rows(0, mostRows);
    if (ownPlace >= ranking.size()) return;
    // Three rows from one above the own: place 5 gives 4, 5 and 6. Place 0 is raised to 1 before
    // the subtraction, as the unsigned value would otherwise wrap round, and gives 0, 1 and 2. At
    // the end of the ranking the rows are cut short.
    reply.nearEntries = rows(std::max<size_t>(ownPlace, 1) - 1, 3);
    reply.myRank = int(ownPlace) + 1;
    reply.myAmount = valueOf(ranking[ownPlace]);
  };
  if (list) {
    const Ranking& ranking = (*listed).*list;
    const RankedPlayer* player = listed->Find(playerId);
    fill(ranking, player ? ranking.PlaceOf(*player) : ranking.size(),
         [&](const RankedPlayer& of) { return ranking.ValueOf(of); });
  } else {
    const auto& guilds = listed->guilds;
    // If no guild matches, the search ends at the end of the list, and the distance is its size,
    // which fill takes as not listed.
    const auto own = std::ranges::find(guilds, GuildSystem::GetGuildId(playerId), &RankedGuild::id);
    fill(guilds, size_t(own - guilds.begin()), std::mem_fn(&RankedGuild::exp));
  }
  return reply;
}

BestRank HallOfFameSystem::BestOf(const RankedPlayer& player, int rankNow) {
  const auto known = bestRanks.find(player.playerId);
  // The rank in memory goes first, because the one that came with the player may have been read
  // before the last improvement was saved.
  const BestRank best = known == bestRanks.end() ? player.best : known->second;
  // An equal rank keeps the older date, and 0 means none so far. With a best of 12, rank 12
  // changes nothing, while rank 9 is stored with the present time, both for later questions and
  // for saving.
  if (best.rank > 0 && best.rank <= rankNow) return best;
  return bestRanks[player.playerId] = unsavedBestRanks[player.playerId] = {rankNow, UtcSeconds()};
}

void HallOfFameSystem::SaveBestRanks() {
  std::vector<DatabaseParameters> rows;
  for (const auto& [playerId, best] : unsavedBestRanks)
    rows.push_back({{"id", playerId},
                    {"rank", best.rank},
                    {"at", FormatUtcTime(best.achievedAt, DateAndTime)}});
  Database().Ask(
      "Best ranks: ",
      [rows = std::move(rows)](DatabaseConnection& db) {
        // The date is set before the rank because MySQL assigns from left to right. The other way
        // round, the comparison would see the rank already lowered and the date would not change.
        db.ExecuteEach(
            "INSERT INTO player_best_rank (player_id, best_rank, achieved_at) VALUES (@id, @rank, "
            "@at) ON DUPLICATE KEY UPDATE "
            "achieved_at=IF(VALUES(best_rank) < best_rank, VALUES(achieved_at), achieved_at), "
            "best_rank=LEAST(best_rank, VALUES(best_rank))",
            rows);
      },
      [this, saved = std::exchange(unsavedBestRanks, {})](bool isSaved) mutable {
        if (isSaved) return;
        // Merging adds just the players who are not in the map, so a rank improved since then wins
        // over the one that failed to save.
        unsavedBestRanks.merge(saved);
        savingBestRanks.Begin(retryPause);
      });
}
