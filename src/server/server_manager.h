#pragma once
#include "engine/component.h"

class Connection;
class NetIdentity;

// Brings the server's systems up, then gives everything that waits for its turn a share of each
// frame: logins, loaded players, and clients that have to be put right.
class ServerManager final : public Component {
 public:
  static ServerManager* Instance();  // none without a running server

  bool IsReady() const { return isReady; }  // logins are refused until then

  void ForceLocalizedAoiRebuild(NetIdentity&) {}
  void ForceFullResync(NetIdentity&) {}
  void HandleDisconnect(Connection&) {}

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  Routine StartUp();
  void CreateServerSystems();

  // The queues, in the order of their turns. Each keeps to its budget below.
  void StartQueuedLogins() {}
  void BroadcastQueueProgress() {}
  void FinalizeLogins() {}
  void ApplyLoadedPlayers() {}
  void AnswerWorldResyncRequests() {}
  void RebuildObserversAroundPlayers() {}
  void ResyncObjects() {}

  static constexpr int maxConcurrentLogins = 3;
  static constexpr double loginStartMinIntervalSeconds = 0.15;
  // One login is finalized and one player's data applied in a frame, and no sooner than this.
  static constexpr double loginFinalizeMinIntervalSeconds = 0.25;
  static constexpr double playerDataApplyMinIntervalSeconds = 0.25;
  float queueProgressBroadcastInterval = 0.75f;
  float loginSpawnMinQuietFps = 59;
  float loginSpawnMaxQuietFrameMs = 16.9f;
  int maxWorldResyncRequestsPerFrame = 4;
  int maxAoiRebuildPerFrame = 128;
  float minAoiRebuildIntervalPerMatch = 0.25f;
  int maxFullResyncPerFrame = 64;
  float maxFullResyncMsPerFrame = 1.25f;

  bool isReady = false;
};
