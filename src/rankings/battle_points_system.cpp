/*
 * Keeps battle points in the database, pays them out for kills and answers the clients' requests
 * for their own total and for the leaderboard. Database work is handed over as one function, and a
 * second one takes the result and updates the state kept here. A new total reaches the player
 * through Tell, whether it was read or just awarded. The leaderboard is held in memory and shared
 * by those who ask, while the kill log limits how often one victim pays.
 */
#include "rankings/battle_points_system.h"

#include <algorithm>

#include "engine/text.h"
#include "guilds/guild_system.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "rankings/battle_points_ranks.h"
#include "world/player_connection_index.h"
#include "world/ship_identity.h"

static const Registered<BattlePointsSystem> registered;

static constexpr int mostPaidKills = 2;  // of one victim, in 12 hours
static constexpr double retryPause = 60;
static constexpr int mostRows = 200, usualRows = 100;

static DatabaseManager& Database() { return *World::Current().FindFirst<DatabaseManager>(); }

void BattlePointsSystem::OnStart() {
  NetServer& net = NetServer::Current();
  net.Handle<BattlePointsRequestMessage>(
      *this, [this](Connection& client, BattlePointsRequestMessage&) {
        if (client.cooldowns["battlePoints.own"].TryBegin(5))
          LoadPlayerBattlePoints(ShipIdentity::PlayerIdOf(*client.Player()));
      });
  net.Handle<BattlePointsLeaderboardRequestMessage>(
      *this, [this](Connection& client, BattlePointsLeaderboardRequestMessage& request) {
        // A limit outside 1 to 200 is replaced, not cut: 500 gives 100 rows.
        AskForLeaderboard(
            client, request.limit >= 1 && request.limit <= mostRows ? request.limit : usualRows);
      });
  Every(60, 6 * 3600, [this] { ForgetOldKills(); });
}

// A total that was read before the latest award came in is out of date.
void BattlePointsSystem::LoadPlayerBattlePoints(int playerId) {
  // This also ends the retries below once the player has left.
  if (!PlayerConnectionIndex::GetOnlineConnectionByPlayerId(playerId)) return;
  Database().Ask(
      "Battle points: ",
      [=](DatabaseConnection& db) {
        // A player without a row counts as having 0 points, which keeps that case apart from a
        // failed read, where the result below is empty.
        return db
            .SelectValue<int64_t>("SELECT battle_points FROM player_data WHERE player_id=@id",
                                  {{"id", playerId}})
            .value_or(0);
      },
      [=, this, awardsBefore = awards[playerId]](std::optional<int64_t> points) {
        // The count was copied when the read was asked for. If it has grown since, say from 3 to
        // 4, the award has already told the player a newer total, and this one would set it back.
        if (points && awards[playerId] == awardsBefore) Tell(playerId, *points, 0);
        // Several reads may fail for one player. The set lets just the first of them plan a retry.
        if (points || !unread.insert(playerId).second) return;
        After(retryPause, [=, this] {
          // Has to be erased before the new read, or a second failure would find the player still
          // in the set and plan nothing.
          unread.erase(playerId);
          LoadPlayerBattlePoints(playerId);
        });
      });
}

void BattlePointsSystem::Tell(int playerId, int64_t points, int gained) {
  Connection* client = PlayerConnectionIndex::GetOnlineConnectionByPlayerId(playerId);
  if (!client) return;
  // Rank and medal are worked out from the total each time, so they can't drift apart from it. A
  // gain of 0 marks a plain read.
  const int rank = BattlePointsRanks::GetRankIndex(points);
  const int medal = BattlePointsRanks::GetMedalSpriteId(rank);
  auto& ship = *client->Player()->Get<ShipIdentity>();
  if (ship.bpMedalSpriteId != medal) ship.SetBpMedalSpriteId(medal);
  client->Send(BattlePointsUpdateMessage{points, rank, medal, gained});
}

void BattlePointsSystem::TryAwardKillBattlePoints(int killerId, int victimId, int victimLevel,
                                                  std::function<void(int)> onResult) {
  const int guild = GuildSystem::GetGuildId(killerId);
  // Two players without a guild both have 0, and the check for a guild above 0 keeps them from
  // counting as mates.
  const bool areMates = guild > 0 && guild == GuildSystem::GetGuildId(victimId);
  if (killerId <= 0 || victimId <= 0 || killerId == victimId || areMates) return onResult(0);
  // Rolled once, ahead of the deal, so that the amount added, the amount told to the player and
  // the amount given to onResult are the same.
  const int reward = BattlePointsRanks::RollKillReward(victimLevel);
  Database().Settle(
      "Battle points", {{killerId, {}}},
      [=](Deal& deal) {
        const DatabaseParameters kill{{"killer", killerId}, {"victim", victimId}};
        const auto paidKills = deal.db.SelectValue<int>(
            "SELECT COUNT(*) FROM bp_kill_log WHERE killer_id=@killer AND victim_id=@victim AND "
            "killed_at > NOW() - INTERVAL 12 HOUR",
            kill);
        // With two paid kills of this victim in the last 12 hours, a third is refused before
        // anything is written. Refused kills are not logged and so don't lengthen the wait.
        if (*paidKills >= mostPaidKills) throw Refusal("sunk too often");
        deal.db.Execute(
            "INSERT INTO bp_kill_log (killer_id, victim_id, killed_at) VALUES (@killer, @victim, "
            "NOW())",
            kill);
        deal.db.Execute(
            "UPDATE player_data SET battle_points = battle_points + @reward WHERE player_id=@id",
            {{"reward", reward}, {"id", killerId}});
        // Read after the update and within the same deal, so the total includes this reward.
        return deal.db
            .SelectValue<int64_t>("SELECT battle_points FROM player_data WHERE player_id=@id",
                                  {{"id", killerId}})
            .value();
      },
      [=, this](const DealResult<int64_t>& points) {
        if (points) {
          // Counted before telling, which makes reads of this player's total that are still under
          // way out of date.
          ++awards[killerId];
          Tell(killerId, *points, reward);
        }
        onResult(points ? reward : 0);
      });
}

// One read serves all who ask meanwhile, and everybody for some seconds after.
void BattlePointsSystem::AskForLeaderboard(Connection& client, int rows) {
  const bool mayRenew = client.cooldowns["battlePoints.leaderboard"].TryBegin(1);
  // A client that asks again within a second gets the list in memory even if it is no longer
  // fresh. If there is none yet, the repeated request is dropped.
  if (leaderboard && (!mayRenew || isFresh.IsRunning())) return SendLeaderboard(client, rows);
  if (!mayRenew) return;
  // Kept by connection, so a client that asks twice gets one answer, with the row count of its
  // last accepted request.
  waiting[client.id] = rows;
  if (std::exchange(isReading, true)) return;
  ReadLeaderboard();
}

void BattlePointsSystem::ReadLeaderboard() {
  Database().Ask(
      "Battle points' leaderboard: ",
      [](DatabaseConnection& db) {
        Entries entries;
        for (const auto& row :
             db.Select("SELECT username, battle_points FROM player_data JOIN accounts ON "
                       "accounts.id = player_id WHERE battle_points > 0 ORDER BY battle_points "
                       "DESC LIMIT @rows",
                       {{"rows", mostRows}})) {
          const auto points = row.Get<int64_t>("battle_points");
          const int rank = BattlePointsRanks::GetRankIndex(points);
          // The place is the row's position, so players with equal points still get different
          // places. The rank by points is a separate value.
          entries.push_back({int(entries.size()) + 1, row.Get<std::string>("username"), points,
                             rank, BattlePointsRanks::GetMedalSpriteId(rank)});
        }
        return entries;
      },
      [this](std::optional<Entries> entries) {
        // After a failure this stays true, because the retry planned below is still the one read
        // in progress. Requests join it and start no other.
        isReading = !entries;
        // After a failure the old list, if there is one, counts as fresh until the retry is due.
        isFresh.Begin(entries ? 10 : retryPause);
        if (!entries) After(retryPause, [this] { ReadLeaderboard(); });
        if (entries) leaderboard = std::move(entries);
        // After a failure those waiting get the old list, if there is one. They also stay in the
        // map and get the new one when a retry succeeds.
        if (leaderboard)
          for (const auto& [id, rows] : waiting)
            if (Connection* client = NetServer::Current().FindConnection(id))
              SendLeaderboard(*client, rows);
        if (!isReading) waiting.clear();
      });
}

// The leaderboard must have been read before this is called. A list shorter than the rows asked
// for is sent whole.
void BattlePointsSystem::SendLeaderboard(Connection& client, int rows) const {
  const auto end = leaderboard->begin() + std::min<ptrdiff_t>(rows, std::ssize(*leaderboard));
  client.Send(BattlePointsLeaderboardResponseMessage{Entries(leaderboard->begin(), end)});
}

void BattlePointsSystem::ForgetOldKills() {
  Database().Ask(
      "Battle points' kill log: ",
      [](DatabaseConnection& db) {
        // Awards look back 12 hours, so rows older than 24 no longer matter to them.
        db.Execute("DELETE FROM bp_kill_log WHERE killed_at < NOW() - INTERVAL 24 HOUR");
      },
      [](bool) {});
}
