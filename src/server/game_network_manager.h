#pragma once
#include "engine/cooldown.h"
#include "net/network_manager.h"
#include "server/connection_flood_guard.h"

enum class AoiMode {
  MatchOnly,     // players see everything on their map
  MatchDistance  // and only what is near
};

// The game's hold on its network. On the server it opens the port, refuses floods of connections,
// and saves all players when the server stops.
class GameNetworkManager final : public NetworkManager {
 public:
  // Throws a std::runtime_error with one clear line when the port cannot be had.
  void StartDedicatedServer();

  static std::string GetConnectionIp(const Connection& connection);  // IPv4 in its short form
  // False if too many accounts come from the connection's address.
  bool AdmitsRegistration(const Connection& connection);

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnLateUpdate() override;

  bool OnConnectionOpening(Connection& connection) override;
  void OnPlayerRequest(Connection& connection) override;
  void OnConnectionClosing(Connection& connection) override;
  void OnServerStop() override;

 private:
  void ConfigureInterestManagement();
  void SaveAllPlayers();

  ConnectionFloodGuard floodGuard;
  float ipCleanupIntervalSeconds = 60;
  Cooldown ipCleanup, playerRequest;
  bool allowLoadBotsViaCommandLine = true;
  int loadBotConnectionsPerIpPerWindow = 200;

  AoiMode serverAoiMode = AoiMode::MatchDistance;
  int aoiVisRange = 11;
  int aoiPreloadRangeExtra = 3;
  float aoiRebuildInterval = 0.6f;
  int aoiPeriodicBudgetPerFrame = 80;
  int dedicatedServerSendRate = 20;
};
