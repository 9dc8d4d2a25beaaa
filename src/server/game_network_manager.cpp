/*
 * Runs the dedicated server's side of the network: it applies the settings, chooses who sees whom,
 * admits connections and saves the players at the end. Settings and command line must be in place
 * before StartDedicatedServer, which hands them to the NetServer and starts it last. Connections
 * and registrations pass through the same guard under the same form of address, and a late update
 * clears it from time to time. When the server stops, all saving happens in one fixed order.
 */
#include "server/game_network_manager.h"

#include <algorithm>
#include <memory>

#include "engine/arguments.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/process.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "persistence/database_manager.h"
#include "server/server_login_system.h"
#include "visibility/match_distance_interest_management.h"
#include "visibility/match_interest_management.h"
#include "world/map_zone_manager.h"
#include "world/server_tropical_system.h"

static const Registered<GameNetworkManager> registered;

void GameNetworkManager::Fields(FieldVisitor& field) {
  NetworkManager::Fields(field);
  floodGuard.Fields(field);
  field("ipCleanupIntervalSeconds", ipCleanupIntervalSeconds);
  field("allowLoadBotsViaCommandLine", allowLoadBotsViaCommandLine);
  field("loadBotConnectionsPerIpPerWindow", loadBotConnectionsPerIpPerWindow);
  field("serverAoiMode", serverAoiMode);
  field("aoiVisRange", aoiVisRange);
  field("aoiPreloadRangeExtra", aoiPreloadRangeExtra);
  field("aoiRebuildInterval", aoiRebuildInterval);
  field("aoiPeriodicBudgetPerFrame", aoiPeriodicBudgetPerFrame);
  field("dedicatedServerSendRate", dedicatedServerSendRate);
}

void GameNetworkManager::OnCreate() {
  NetworkManager::OnCreate();
  if (const auto host = ArgumentAfter("-server")) serverAddress = *host;
  // A port that is no number leaves the configured one in force.
  if (const auto number = ArgumentAfter("-port")) port = ParseNumber<int>(*number).value_or(port);
}

// What the network does by itself in each frame, message handlers included, must not be missing
// when the time of a slow frame is accounted for.
static void StartTimed(World& world, const std::function<void()>& start) {
  // Shared by the four handlers, which outlive this call. One start time is enough because
  // receiving is over before sending begins.
  const auto began = std::make_shared<int64_t>();
  const std::pair<FrameStep, const char*> steps[] = {{FrameStep::Receive, "Network.Receive"},
                                                     {FrameStep::Send, "Network.Send"}};
  // These are added before the network starts and the recording ones after it, so that the
  // network's own work in a step falls between the two.
  for (auto [step, name] : steps)
    world.OnFrame(step, [began] { *began = ServerSpikeDiagnostics::BeginSample(); });
  start();
  for (auto [step, name] : steps)
    world.OnFrame(step,
                  [began, name = name] { ServerSpikeDiagnostics::RecordSample(name, *began); });
}

void GameNetworkManager::StartDedicatedServer() {
  // A reference, so the guard itself gets the higher limit.
  int& cap = floodGuard.maxConnectionsPerIpPerWindow;
  if (allowLoadBotsViaCommandLine &&
      (IsArgumentOn("-allowLoadBots") || IsArgumentOn("-loadtest"))) {
    // Only ever raises the limit: a lower number for the bots changes nothing.
    cap = std::max(cap, loadBotConnectionsPerIpPerWindow);
    Log("[LoadTest] Flood cap raised: maxConnectionsPerIpPerWindow=", cap,
        " window=", floodGuard.floodWindowSeconds, "s");
  }

  NetServer& server = NetServer::Current();
  // Key, send rate and interest management are all set before StartServer, so the first connection
  // already finds them.
  server.keyFile = DataDirectory() + "/server.key";
  server.sendRate = std::clamp(dedicatedServerSendRate, 10, 60);
  PrintLine(Concat("[SERVER CONFIG] sendRate=", server.sendRate));
  ConfigureInterestManagement();
  StartTimed(GetWorld(), [this] { StartServer(); });
}

void GameNetworkManager::ConfigureInterestManagement() {
  InterestManager* interest;
  if (serverAoiMode == AoiMode::MatchDistance) {
    auto& byDistance = GetObject().GetOrAdd<MatchDistanceInterestManagement>();
    byDistance.useCustomObserverRange = true;
    // The fields may hold anything, so each is brought into its range: a visRange of 150 becomes
    // 100, a preload of -3 becomes 0.
    byDistance.visRange = std::clamp(aoiVisRange, 6, 100);
    byDistance.preloadRangeExtra = std::clamp(aoiPreloadRangeExtra, 0, 12);
    byDistance.periodicRebuildEnabled = true;
    byDistance.rebuildInterval = std::clamp(aoiRebuildInterval, 0.25f, 5.0f);
    byDistance.periodicRebuildBudgetPerFrame = std::clamp(aoiPeriodicBudgetPerFrame, 1, 200);
    interest = &byDistance;
  } else {
    interest = &GetObject().GetOrAdd<MatchInterestManagement>();
  }
  NetServer::Current().SetInterest(interest);
  Log("[AOI] Active=", interest->ClassName(),
      " mode=", serverAoiMode == AoiMode::MatchDistance ? "MatchDistance" : "MatchOnly",
      " vis=", aoiVisRange, " preloadExtra=", aoiPreloadRangeExtra,
      " interval=", aoiRebuildInterval, "s budget=", aoiPeriodicBudgetPerFrame);
}

void GameNetworkManager::OnLateUpdate() {
  // The pause is tried only while the server is active, so an inactive one doesn't use it up.
  if (!IsServerActive() || !ipCleanup.TryBegin(ipCleanupIntervalSeconds)) return;
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  floodGuard.CleanUp(GetWorld().time);
  ServerSpikeDiagnostics::RecordSample("Network.IpCleanup", sample,
                                       Concat("trackedIps=", floodGuard.TrackedCount()));
}

bool GameNetworkManager::OnConnectionOpening(Connection& connection) {
  return floodGuard.Admits(GetConnectionIp(connection), GetWorld().time);
}

bool GameNetworkManager::AdmitsRegistration(const Connection& connection) {
  return floodGuard.AdmitsRegistration(GetConnectionIp(connection), GetWorld().time);
}

// An IPv4 client on an IPv6 socket comes with this prefix. Without it he counts as the same
// address on either kind of socket, and the guard's list of exempt addresses can match him.
std::string GameNetworkManager::GetConnectionIp(const Connection& connection) {
  static constexpr std::string_view ipv4InIpv6 = "::ffff:";
  const std::string& address = connection.address;
  return address.starts_with(ipv4InIpv6) ? address.substr(ipv4InIpv6.size()) : address;
}

// The request creates nothing, as a player appears only through the login. The log gets one line a
// second at most, for all connections together.
void GameNetworkManager::OnPlayerRequest(Connection& connection) {
  if (playerRequest.TryBegin(1))
    Log("AddPlayer blocked - player must login first: ", connection.id);
}

// Who else keeps something for each connection listens to NetServer::connectionClosed.
void GameNetworkManager::OnConnectionClosing(Connection& connection) {
  if (auto* logins = GetWorld().FindFirst<ServerLoginSystem>())
    logins->HandleDisconnect(connection);
}

void GameNetworkManager::OnServerStop() { SaveAllPlayers(); }

// Failures here set the exit code and don't end the method, so that whatever can still be saved is
// saved. The order matters: connected players first, then ships whose players are away, and the
// cache last.
void GameNetworkManager::SaveAllPlayers() {
  auto* database = GetWorld().FindFirst<DatabaseManager>();
  if (!database) return;
  database->BeginShutdown();
  database->FlushDirtyPlayers();
  NetServer::Current().ForEachConnection([&](Connection& connection) {
    // Who hasn't logged in has nothing to save.
    if (!connection.Player()) return;
    // An error with one player is caught here, so the others still get their turn.
    const bool isSaved = Guard(this, "SaveAllPlayers (connected)", [&] {
      Object& ship = connection.Player()->GetObject();
      // A player in the event goes back before the save, so that it records the map he returns to
      // and not the event's.
      if (auto* event = ServerTropicalSystem::Instance(); event && event->SendBack(connection))
        Log("[Shutdown] Evacuated player from TropicalMap -> ",
            ship.Get<MapZoneManager>()->currentMapId.Get(), " before save.");
      database->SaveAllPlayerData(ship);
    });
    if (!isSaved) GetWorld().Quit(1);
  });
  if (auto* logins = GetWorld().FindFirst<ServerLoginSystem>())
    logins->SaveAllOfflineShips(*database);
  // Last, to take along what the steps above left in the cache. A result above 0 counts as a
  // failure.
  if (database->FlushAllCacheToMySQL() > 0) GetWorld().Quit(1);
  // The exit code also tells of failures from further up, so this line is written only if none was
  // reported.
  if (GetWorld().ExitCode() == 0) Log("The server ends, and all players are saved.");
}
