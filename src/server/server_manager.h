#pragma once
#include "engine/component.h"
#include "server/failed_logins.h"
#include "server/login.h"
#include "server/login_desk.h"
#include "server/login_queue.h"
#include "visibility/world_resync.h"

class Connection;
class NetIdentity;

// Brings the server's systems up, then gives everything that waits for its turn a share of each
// frame: logins, loaded players, and clients that have to be put right.
class ServerManager final : public Component {
 public:
  static ServerManager* Instance();  // none without a running server

  bool IsReady() const { return isReady; }  // logins are refused until then
  size_t LoginsUnderWay() const { return logins.CountUnderWay(); }
  // Who can wait leaves the frames to players who log in.
  bool IsLoginBurstActive() const { return logins.WaitingCount() || LoginsUnderWay(); }

  void ForceLocalizedAoiRebuild(NetIdentity& center) { resync.RebuildAround(center); }
  void ForceFullResync(NetIdentity& center) { resync.ResyncAround(center); }
  void RenameLoggedUser(const std::string& oldUsername, const std::string& newUsername);

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  friend class Login;
  friend class LoginDesk;

  Routine StartUp();
  void CreateServerSystems();
  void StartQueuedLogins();
  void TellQueuePositions();
  Routine LogIn(std::shared_ptr<const LoginRequest> request);
  void OnResyncRequest(Connection& client);
  bool LetsPass(LoginPassage& passage, Connection& client);

  float queueProgressBroadcastInterval = 0.75f;
  float loginSpawnMinQuietFps = 59;
  float loginSpawnMaxQuietFrameMs = 16.9f;
  int maxWorldResyncRequestsPerFrame = 4;
  int maxAoiRebuildPerFrame = 128;
  int maxFullResyncPerFrame = 64;
  float maxFullResyncMsPerFrame = 1.25f;

  bool isReady = false;
  LoginDesk desk{*this};
  FailedLogins failedLogins;
  LoginQueue logins;
  double nextQueueProgress = 0;
  LoginPassage spawning{0.1, 0.32f}, loading{0.15, 0.55f};
  WorldResync resync;
};
