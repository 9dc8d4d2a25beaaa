/*
 * Keeps in memory which guild each player is in, with his tag and cool-down, and the latest log
 * lines of each guild. A login reads the player's entry from the database, and changes go through
 * SetPlayerGuildTag, which also puts the tag on his ships. Each change is counted, so that a read
 * begun before it cannot overwrite it.
 */
#include "guilds/guild_system.h"

#include <algorithm>

#include "engine/clock.h"
#include "engine/log.h"
#include "engine/text.h"
#include "engine/world.h"
#include "persistence/database_manager.h"
#include "world/ship_route_move.h"

static const Registered<GuildSystem> registered;

static constexpr double retryPause = 5;  // meanwhile his own towers fire at him
static constexpr size_t mostLogEntries = 60;
static constexpr int64_t logKeepSeconds = 86400;

void GuildSystem::OnStart() {
  database = GetWorld().FindFirst<DatabaseManager>();
  // Without a database no order or question is heard, so the question handlers use the pointer
  // untested. LoadPlayerGuildTag tests it for itself.
  if (!database) return LogError("[GuildSystem] DatabaseManager not found!");
  HearOrders();
  HearQuestions();
}

int GuildSystem::GetGuildId(int playerId) {
  const auto* guilds = World::Current().FindFirst<GuildSystem>();
  if (!guilds) return 0;
  const auto found = guilds->players.find(playerId);
  return found == guilds->players.end() ? 0 : found->second.guildId;
}

void GuildSystem::SetPlayerGuildTag(int playerId, const std::string& tag, int guildId) {
  Player& player = players[playerId];
  ++player.changes;
  // A disbanded guild counts as none, and the tag goes with it, so no tag is kept without a guild.
  player.guildId = disbanded.contains(guildId) ? 0 : guildId;
  player.tag = player.guildId ? tag : "";
  ShowTag(playerId);
}

void GuildSystem::EndMembership(int playerId, int64_t cooldownEnd) {
  SetPlayerGuildTag(playerId, "", 0);
  // SetPlayerGuildTag leaves the cool-down alone, so it is set here.
  players[playerId].cooldownEnd = cooldownEnd;
}

void GuildSystem::ShowTag(int playerId) {
  const std::string& tag = players[playerId].tag;
  GetWorld().ForEach<ShipRouteMove>([&](ShipRouteMove& ship) {
    if (ship.playerId == playerId && ship.guildTag != tag) ship.SetGuildTag(tag);
  });
}

// What changes while this is read is newer than what comes back.
void GuildSystem::LoadPlayerGuildTag(int playerId) {
  if (!database) return;
  // Shows at once what memory holds from an earlier login, before the read comes back.
  ShowTag(playerId);
  database->Ask(
      "LoadPlayerGuild error: ",
      [playerId](DatabaseConnection& db) {
        Player player;
        const DatabaseParameters id{{"id", playerId}};
        if (const auto guild = db.SelectRow("SELECT g.id, g.tag FROM guild_members m JOIN guilds g "
                                            "ON g.id = m.guild_id WHERE m.player_id=@id",
                                            id)) {
          player.guildId = guild->Get<int>("id");
          player.tag = guild->Get<std::string>("tag");
        }
        player.cooldownEnd =
            db.SelectValue<int64_t>(
                  "SELECT until_unix FROM guild_join_cooldowns WHERE player_id=@id", id)
                .value_or(0);
        return player;
      },
      [=, this, changes = players[playerId].changes](const std::optional<Player>& stored) {
        // If the read began at count 4 and a kick has made it 5, the stored answer is dropped.
        // This test comes before the retry, so a failed read is not repeated once newer news is
        // there.
        if (players[playerId].changes != changes) return;
        if (!stored) return void(After(retryPause, [=, this] { LoadPlayerGuildTag(playerId); }));
        players[playerId].cooldownEnd = stored->cooldownEnd;
        // This raises the count as well, so of two reads under way at once only the first answer
        // is taken.
        SetPlayerGuildTag(playerId, stored->tag, stored->guildId);
      });
}

int64_t GuildSystem::CooldownOf(int playerId) const {
  const auto found = players.find(playerId);
  // With an end at 1000, the time 940 gives 60 seconds left, and 1010 gives 0 instead of -10.
  return found == players.end() ? 0
                                : std::max<int64_t>(found->second.cooldownEnd - UtcSeconds(), 0);
}

void GuildSystem::AddGuildLogEntry(int guildId, const std::string& text) {
  auto* guilds = World::Current().FindFirst<GuildSystem>();
  if (!guilds || guildId <= 0 || IsBlank(text)) return;
  auto& log = guilds->logs[guildId];
  log.insert(log.begin(), {UtcSeconds(), text});
  // Lines are added one at a time, so dropping one from the back, the oldest, keeps the limit.
  if (log.size() > mostLogEntries) log.pop_back();
}

std::vector<GuildLogEntry> GuildSystem::ReadLog(int guildId) {
  auto& log = logs[guildId];
  // Age is tested when the log is read, not when it is written. A line of exactly 86400 seconds
  // still stays.
  std::erase_if(log, [oldest = UtcSeconds() - logKeepSeconds](const GuildLogEntry& entry) {
    return entry.createdAtUnix < oldest;
  });
  return log;
}
