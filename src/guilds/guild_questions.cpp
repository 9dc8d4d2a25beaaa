/*
 * Answers what the guild window asks: searches, the list of applications and the guild's own page.
 * Each question first passes HearQuestion's cool-down, then goes to database->Ask as two
 * functions, one that reads and one that sends the result. The guild page is read for several
 * askers at once: TellGuild puts them into readers, ReadGuild runs one read per guild at a time,
 * and TellReaders adds what is known in memory and sends each of them his own version.
 */
#include "engine/text.h"
#include "guilds/guild_island_system.h"
#include "guilds/guild_system.h"
#include "guilds/stored_guild.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "world/player_connection_index.h"
#include "world/ship_route_move.h"

// Player() may be null, so a connection without a player asks as number 0.
static int PlayerIdOf(const Connection& client) {
  const NetIdentity* player = client.Player();
  return player ? +player->Get<ShipRouteMove>()->playerId : 0;
}

// One of each kind a second is answered, the others are dropped.
template <class M>
void GuildSystem::HearQuestion(Cooldowns::Action kind,
                               void (GuildSystem::*answer)(Connection&, const M&)) {
  NetServer::Current().Handle<M>(*this, [=, this](Connection& client, const M& question) {
    // Each kind has its own cool-down on the connection, so a search does not use up the turn of a
    // question about the guild.
    if (client.cooldowns[kind].TryBegin(1)) (this->*answer)(client, question);
  });
}

void GuildSystem::HearQuestions() {
  HearQuestion("guild.search", &GuildSystem::Search);
  HearQuestion("guild.applications", &GuildSystem::TellApplications);
  HearQuestion("guild.info", &GuildSystem::TellGuild);
}

void GuildSystem::Search(Connection& client, const GuildSearchMessage& wanted) {
  const auto pattern = [](const std::optional<std::string>& typed, size_t longest) {
    // Typing "ab" gives "%ab%", found anywhere in the name, and an empty field gives "%%", which
    // every name matches. Trimming comes before cutting, so that leading blanks do not use up the
    // allowed length.
    return Concat("%", CutToUtf16Length(Trim(typed.value_or("")), longest), "%");
  };
  database->Ask(
      "SearchGuilds error: ",
      [name = pattern(wanted.searchName, 10),
       tag = pattern(wanted.searchTag, 3)](DatabaseConnection& db) {
        std::vector<GuildSearchEntry> found;
        // The LEFT JOIN keeps a guild without member rows, and COUNT(m.player_id) skips the null
        // it brings, so such a guild counts 0 members and not 1.
        for (auto& row :
             db.Select("SELECT g.id, g.name, g.tag, COUNT(m.player_id) AS members FROM guilds g "
                       "LEFT JOIN guild_members m ON m.guild_id = g.id "
                       "WHERE g.name LIKE @name AND g.tag LIKE @tag "
                       "GROUP BY g.id ORDER BY members DESC LIMIT 20",
                       {{"name", name}, {"tag", tag}}))
          found.push_back({row.Get<int>("id"), row.Get<std::string>("name"),
                           row.Get<std::string>("tag"), row.Get<int>("members")});
        return found;
      },
      [client = Ref(client)](std::optional<std::vector<GuildSearchEntry>> found) {
        // The asker may be gone by now, hence the Ref and its test. A result without a value is
        // sent on as it is, and GuildUI then leaves its list as it was.
        if (client) client->Send(GuildSearchResponseMessage{std::move(found)});
      });
}

// Only officers see any.
void GuildSystem::TellApplications(Connection& client, const GuildApplicationsRequestMessage&) {
  const int officer = PlayerIdOf(client);
  database->Ask(
      "GetGuildApplications error: ",
      [officer, guildId = GetGuildId(officer)](DatabaseConnection& db) {
        std::vector<GuildApplicationEntry> applications;
        // The right is checked against the stored guild, not against what memory holds. Whoever
        // lacks it gets an empty list and no refusal.
        if (!StoredGuild(db, guildId).IsManagedBy(officer)) return applications;
        for (auto& row : db.Select("SELECT id, username FROM guild_applications "
                                   "JOIN accounts ON id = player_id WHERE guild_id=@guild "
                                   "ORDER BY applied_at, player_id",
                                   {{"guild", guildId}}))
          applications.push_back({row.Get<int>("id"), row.Get<std::string>("username")});
        return applications;
      },
      [client = Ref(client)](std::optional<std::vector<GuildApplicationEntry>> applications) {
        if (client) client->Send(GuildApplicationsResponseMessage{std::move(applications)});
      });
}

void GuildSystem::TellGuild(Connection& client, const GuildInfoRequestMessage&) {
  const int guildId = GetGuildId(PlayerIdOf(client));
  if (!guildId) return client.Send(GuildInfoResponseMessage{});
  // He must be in the list before ReadGuild is called, as that returns on an empty one. If a read
  // is already running he waits for the next, so his answer is never older than his question.
  readers[guildId].waiting.push_back(client);
  ReadGuild(guildId);
}

static GuildInfoResponseMessage ReadStoredGuild(DatabaseConnection& db, int id) {
  GuildInfoResponseMessage guild;
  // TellReaders uses this list without a test, so it has to exist even when no guild is found.
  // Being empty, it then gives every asker the answer of somebody without a guild.
  guild.members.emplace();
  const auto row = db.SelectRow(
      "SELECT name, tag, description, treasury, treasury_pearls FROM guilds WHERE id=@id",
      {{"id", id}});
  if (!row) return guild;
  guild.inGuild = true;
  guild.guildId = id;
  guild.guildName = row->Get<std::string>("name");
  guild.guildTag = row->Get<std::string>("tag");
  guild.description = row->Get<std::string>("description");
  guild.treasury = row->Get<int64_t>("treasury");
  guild.treasuryPearls = row->Get<int64_t>("treasury_pearls");
  // The first sort key is 0 for those with a rank and 1 for plain members, so plain members come
  // last whatever the number of their role.
  for (auto& member : db.Select("SELECT player_id, role, username FROM guild_members "
                                "JOIN accounts ON id = player_id WHERE guild_id=@id "
                                "ORDER BY role=@lowest, role, username",
                                {{"id", id}, {"lowest", +GuildRole::Member}}))
    guild.members->push_back({member.Get<int>("player_id"), member.Get<std::string>("username"),
                              member.Get<int>("role")});
  return guild;
}

// Once for all who ask meanwhile: when 75 members open their windows, no login waits behind them.
void GuildSystem::ReadGuild(int guildId) {
  Readers& all = readers[guildId];
  // The order of the two tests matters: if the flag were set with nobody waiting, no read would
  // follow to clear it, and this guild would not be read again.
  if (all.waiting.empty() || std::exchange(all.isReading, true)) return;
  database->Ask(
      "GetGuildInfo error: ",
      [guildId](DatabaseConnection& db) { return ReadStoredGuild(db, guildId); },
      [=, this, clients = std::exchange(all.waiting, {})](auto guild) {
        if (guild) TellReaders(clients, std::move(*guild));
        // This runs after a failed read too, so that later askers are still served. Say A asks and
        // B and C follow during his read: A is answered first, then one second read serves both B
        // and C.
        readers[guildId].isReading = false;
        ReadGuild(guildId);
      });
}

void GuildSystem::TellReaders(const std::vector<Ref<Connection>>& clients,
                              GuildInfoResponseMessage guild) {
  // The map serves twice: it tells whether an asker is still a member and, with one entry per
  // player, how many members there are.
  std::unordered_map<int, int> roles;
  for (auto& member : *guild.members) {
    member.isOnline = PlayerConnectionIndex::GetOnlineConnectionByPlayerId(member.playerId);
    guild.onlineCount += member.isOnline;
    roles[member.playerId] = member.role;
  }
  guild.memberCount = int(roles.size());
  guild.maxMembers = MaxGuildMembers;
  guild.ownedIslandCount = GuildIslandSystem::GetOwnedIslandCountForGuildStatic(guild.guildId);
  guild.logEntries = ReadLog(guild.guildId);
  for (const auto& client : clients) {
    if (!client) continue;
    const int playerId = PlayerIdOf(*client);
    const auto role = roles.find(playerId);
    if (role == roles.end()) {  // he has left meanwhile
      client->Send(GuildInfoResponseMessage{});
      continue;
    }
    // One message is reused for all readers. Whatever is personal must be overwritten before each
    // Send, or a reader would get the values of the one before him.
    guild.myRole = role->second;
    guild.isLeader = guild.myRole == GuildRole::Leader;
    guild.marketDiscountPercent = GuildIslandSystem::GetMarketDiscountPercentForPlayer(playerId);
    guild.npcDamageBonusPercent = GuildIslandSystem::GetNpcDamageBonusPercentForPlayer(playerId);
    client->Send(guild);
  }
}
