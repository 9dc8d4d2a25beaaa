/*
 * Prints what the server holds right now: its players, one player's figures, totals for the server
 * and for the maps, quests and the anti-cheat limits. Commands about one player look them up by
 * the second word of the line and end with a message if nobody is found; the others walk the
 * connections or the objects in the world. Components may be missing from a ship, so most are
 * tested before they are printed. The three commands that walk everything take a time sample first
 * and record it last, after the log lines, so their printing counts towards the measured time.
 */
#include <algorithm>
#include <map>

#include "admin/admin_console.h"
#include "admin/anti_cheat_system.h"
#include "admin/console_commands.h"
#include "combat/player_health.h"
#include "engine/log.h"
#include "engine/process.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "npc/animal_entity.h"
#include "npc/glitter_entity.h"
#include "npc/npc_ship.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "quests/quest_objective.h"
#include "server/server_login_system.h"
#include "server/server_performance.h"
#include "world/map_player_tracker.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

// The line grows by one part for each component the ship has, so a ship without a purse or health
// just gets a shorter line. A full one reads "[3] Player1 (ID:12) | ONLINE | Map:2-1 | Gold:500
// Pearls:20 | HP:900/1000".
static void ListPlayer(int number, const Object& ship, const char* state) {
  std::string line = Concat('[', number, "] ");
  // An identity with an empty name is treated like no identity: its ID is not shown either, and 0
  // stands in its place.
  if (const auto* identity = ship.Get<ShipIdentity>(); identity && !identity->playerName.empty())
    line += Concat(identity->playerName, " (ID:", identity->playerId, ')');
  else
    line += "Unknown (ID:0)";
  line += Concat(" | ", state);
  if (const auto* map = ship.Get<MapZoneManager>()) line += Concat(" | Map:", map->currentMapId);
  if (const auto* purse = ship.Get<PlayerCurrency>())
    line += Concat(" | Gold:", purse->gold, " Pearls:", purse->pearls);
  if (const auto* health = ship.Get<PlayerHealth>())
    line += Concat(" | HP:", health->hp, '/', health->maxHp);
  Log(line);
}

void ListPlayers(const Words&) {
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  Log("=== PLAYERS ===");
  int online = 0;
  NetServer::Current().ForEachConnection([&](const Connection& client) {
    const NetIdentity* ship = client.Player();
    // A connection counts as online only once it has a ship that can sail. The number goes up
    // before the call, so the list starts at 1.
    if (ship && ship->Get<ShipRouteMove>()) ListPlayer(++online, ship->GetObject(), "ONLINE");
  });
  std::vector<Object*> left;
  const int offline = ServerLoginSystem::GetOfflineShipsSnapshot(left);
  // Numbers run on from the online players: with 3 online, the first offline ship is [4]. The
  // returned count bounds the loop, not the size of the vector.
  for (int i = 0; i < offline; ++i) ListPlayer(online + i + 1, *left[size_t(i)], "OFFLINE");
  const int total = online + offline;
  Log("Total: ", total, " players (online=", online, ", offline=", offline, ')');
  // The last argument is the amount of work the sample covers; an empty server passes 1, not 0.
  ServerSpikeDiagnostics::RecordSample("Console.Players", sample,
                                       Concat("online=", online, " offline=", offline),
                                       std::max(total, 1));
}

void ShowPlayerInfo(const Words& words) {
  const Connection* player = DedicatedServerConsole::FindPlayerConnection(words[1]);
  if (!player) return Log("Player not found: ", words[1]);
  // Both dereferences rely on the lookup returning only connections whose ship exists and has a
  // ShipRouteMove. Whoever loosens that lookup must add checks here. The components further down
  // are optional and are tested one by one.
  const NetIdentity& ship = *player->Player();
  const auto& move = *ship.Get<ShipRouteMove>();
  const Vec3 place = ship.GetObject().Position();
  Log("=== PLAYER INFO: ", move.playerName, " ===");
  Log("Player ID: ", move.playerId);
  Log("Position: (", FormatFixed(place.x, 1), ", ", FormatFixed(place.y, 1), ')');
  const auto* map = ship.Get<MapZoneManager>();
  Log("Map: ", map ? map->currentMapId.Get() : "?");
  Log("Speed Multiplier: x", FormatFixed(move.speedMultiplier, 2));
  if (const auto* health = ship.Get<PlayerHealth>())
    Log("HP: ", health->hp, '/', health->maxHp, " | Dead: ", health->isDead ? "True" : "False");
  if (const auto* purse = ship.Get<PlayerCurrency>())
    Log("Gold: ", purse->gold, " | Pearls: ", purse->pearls, " | EXP: ", purse->exp);
  if (const auto* elite = ship.Get<PlayerElite>())
    Log("Elite: equipped=", elite->equippedElite, " worn=", elite->wornElite,
        " | EP: ", elite->elitePoints);
  // The level is kept by the quest manager, so a ship without one shows no level at all.
  if (const auto* quests = ship.Get<QuestManager>()) Log("Level: ", quests->playerLevel);
  Log("Connection ID: ", player->id);
  Log("Address: ", player->address);
  Log(std::string(32, '='));
}

void ShowServerStats(const Words&) {
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  int connections = 0, spawned = 0, loggedIn = 0;
  // The three counts are independent: a client that has just connected raises only the first. The
  // comparison and the login test yield a bool, which adds 0 or 1.
  NetServer::Current().ForEachConnection([&](const Connection& client) {
    ++connections;
    spawned += client.Player() != nullptr;
    loggedIn += ServerLoginSystem::IsLoggedIn(client);
  });
  const World& world = World::Current();
  // The smoothed figure is used once it is above 0. Until then the last frame stands in: a
  // deltaTime of 0.05 s gives 20 FPS. If that is 0 too, the division is skipped and 0.0 is
  // printed.
  float fps = ServerPerformance::SmoothedServerFps();
  if (fps <= 0 && world.deltaTime > 0) fps = float(1 / world.deltaTime);
  Log("=== SERVER STATS ===");
  Log("Connections: ", connections);
  Log("Logged In: ", loggedIn);
  Log("Spawned: ", spawned);
  Log("FPS: ", FormatFixed(fps, 1));
  // 1048576 is 1024 * 1024, so 157286400 bytes are shown as 150.0 MB.
  Log("Memory: ", FormatFixed(double(ReadProcessFigures().privateMemory) / 1048576, 1), " MB");
  Log("Uptime: ", FormatFixed(world.time, 0), 's');
  Log(std::string(20, '='));
  ServerSpikeDiagnostics::RecordSample(
      "Console.Stats", sample,
      Concat("connections=", connections, " logged=", loggedIn, " spawned=", spawned),
      std::max(connections, 1));
}

namespace {
// Counts for one map, or for a sum of maps. It has no constructor because ShowMapStats fills it
// from braced lists in the order NPCs, animals, glitters; reordering the fields would silently mix
// up the totals.
struct SeaLife {
  int npc = 0, animals = 0, glitters = 0;

  int Sum() const { return npc + animals + glitters; }
  void operator+=(const SeaLife& more) {
    npc += more.npc;
    animals += more.animals;
    glitters += more.glitters;
  }
};
}  // namespace

static void ShowTotal(const char* title, const SeaLife& life) {
  Log("--- ", title, ": NPC=", life.npc, " Animals=", life.animals, " Glitters=", life.glitters);
}

// Counts first and prints afterwards: one walk through the world for each kind of object sorts
// them by map, so the loop over the maps only has to look figures up. Maps outside the fixed list
// get no line and are not part of the totals.
void ShowMapStats(const Words&) {
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  std::map<std::string, SeaLife, std::less<>> lifeOn;
  World& world = World::Current();
  // Indexing the map creates a zeroed entry for a map ID it meets for the first time, so the
  // increments need no check. The lookup in the loop below relies on the same thing for maps
  // without any life.
  world.ForEach<NpcShip>([&](const NpcShip& ship) { ++lifeOn[ship.mapId].npc; });
  world.ForEach<AnimalEntity>([&](const AnimalEntity& animal) { ++lifeOn[animal.mapId].animals; });
  world.ForEach<GlitterEntity>([&](const GlitterEntity& one) { ++lifeOn[one.mapId].glitters; });

  Log("=== MAP STATS (MapPlayerTracker) ===");
  SeaLife total, sleeping;
  std::vector<std::string> maps;
  // Gives "1-1", "1-2", "2-1" and so on up to "10-2", which is also the order of the report; with
  // "Revor" that makes 21 maps.
  for (int level = 1; level <= 10; ++level)
    for (const char* half : {"-1", "-2"}) maps.push_back(std::to_string(level) + half);
  maps.push_back("Revor");
  for (const std::string& map : maps) {
    const int players = MapPlayerTracker::GetPlayerCount(map);
    const int offline = ServerLoginSystem::GetOfflineShipCountInMap(map);
    const SeaLife& life = lifeOn[map];
    // A map with no ships, online or offline, and no life is left out; it could not change the
    // totals either.
    if (players + offline + life.Sum() == 0) continue;
    // The word at the end of the line is about the NPCs alone, which an offline ship keeps awake.
    // Animals and glitters count as sleeping as soon as nobody is online there. With players=0,
    // offline=1, npc=5, animals=8 and glitters=3 the line says NPC ACTIVE, yet 0, 8 and 3 are
    // added to the sleeping sum.
    const bool sleeps = players + offline == 0;
    Log("  [", map, "] players=", players, " offline=", offline, " npc=", life.npc,
        " animals=", life.animals, " glitters=", life.glitters, " -> ",
        sleeps ? "SLEEPING" : "NPC ACTIVE");
    total += life;
    // Computer ships also attack ships whose player has left.
    sleeping += {sleeps ? life.npc : 0, players ? 0 : life.animals, players ? 0 : life.glitters};
  }
  ShowTotal("TOTAL", total);
  ShowTotal("SLEEPING", sleeping);
  // Active is what remains of the total, so the two always add up to it. If the map in the example
  // above were the only one, this would print NPC=5 Animals=0 Glitters=0.
  ShowTotal("ACTIVE", {total.npc - sleeping.npc, total.animals - sleeping.animals,
                       total.glitters - sleeping.glitters});
  Log(std::string(36, '='));
  ServerSpikeDiagnostics::RecordSample(
      "Console.MapStats", sample,
      Concat("npc=", total.npc, " animals=", total.animals, " glitters=", total.glitters),
      std::max(total.Sum(), 1));
}

// Joins two sources by the same index: the quest as configured and this player's progress in it. A
// missing player, a missing quest manager and an empty quest list each end the command with their
// own message.
void ListPlayerQuests(const Words& words) {
  const std::string& name = words[1];
  const Connection* player = DedicatedServerConsole::FindPlayerConnection(name);
  if (!player) return Log("Player not found: ", name);
  const auto* quests = player->Player()->Get<QuestManager>();
  if (!quests) return Log("QuestManager not found on ", name);
  if (!quests->QuestCount()) return Log("No quests configured on ", name, '.');

  // Indexed by the quest's state, 0 to 3. A number outside that range is printed as it is instead
  // of being looked up.
  static constexpr const char* states[] = {"not accepted", "in progress", "ready to claim",
                                           "rewarded"};
  // Matched to the objectives by position alone, so these must follow the order of
  // QuestObjective::All(), and a new objective needs a label here.
  static constexpr const char* labels[] = {"kill1", "kill2", "collect", "damage"};
  Log("=== QUESTS: ", name, " | Level ", quests->playerLevel, " ===");
  int shown = 0;
  for (int i = 0; i < quests->QuestCount(); ++i) {
    const QuestData& quest = quests->Quests()[size_t(i)];
    const int state = quests->GetQuestState(i);
    // Hides only quests the player could not have begun yet. At level 3, a level 5 quest is
    // skipped while its state is 0 but shown once its state is 1.
    if (state == 0 && quest.questLevel > quests->playerLevel) continue;
    // Filled by position: the state first, then the counts in the order in which QuestProgress
    // declares them.
    const QuestProgress progress{state, quests->GetQuestKills(i), quests->GetQuestKills2(i),
                                 quests->GetQuestCollects(i), quests->GetQuestDamage(i)};
    std::string line = Concat('[', i, "] id=", quest.questId, " | ", quest.questTitle, " | ",
                              state >= 0 && state < 4 ? states[state] : std::to_string(state));
    // An objective holds pointers to members: one picks the count out of the progress, the other
    // the target out of the quest. Each adds a part such as " | kill1 2/5 " followed by the
    // target.
    for (size_t k = 0; const QuestObjective& objective : QuestObjective::All())
      line += Concat(" | ", labels[k++], ' ', progress.*objective.done, '/',
                     objective.RequiredBy(quest), ' ', quest.*objective.target);
    Log(line);
    ++shown;
  }
  Log("Shown: ", shown, ". Use: addquest ", name, " active Trankus 1 OR addquest ", name,
      " quest_1_3 kill1 1");
  Log(std::string(26, '='));
}

// Reads the same object that the commands in console_moderation.cpp write to, so a changed limit
// shows here at once.
void ShowAntiCheat(const Words&) {
  const auto* rules = World::Current().FindFirst<AntiCheatSystem>();
  if (!rules) return Log("AntiCheatSystem not found!");
  const auto onOff = [](bool on) { return on ? "ON" : "OFF"; };
  Log("=== ANTI-CHEAT SETTINGS ===");
  Log("Max Speed: ", FormatAtMost(rules->maxSpeedCellsPerSecond, 3), " cells/s");
  Log("Max Distance/Frame: ", FormatAtMost(rules->maxDistancePerFrame, 3), " units");
  Log("Max Gold/Second: ", rules->maxGoldPerSecond);
  Log("Auto Kick: ", onOff(rules->autoKickEnabled));
  Log("Auto Log: ", onOff(rules->autoLogEnabled));
}
