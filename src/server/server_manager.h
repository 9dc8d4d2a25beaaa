#pragma once
#include "engine/component.h"
#include "engine/cooldown.h"
#include "server/failed_logins.h"
#include "server/login.h"
#include "server/login_desk.h"
#include "server/login_queue.h"

class Connection;

// Brings the server's systems up, then gives everything that waits for its turn a share of each
// frame: logins and loaded players.
class ServerManager final : public Component {
 public:
  bool IsReady() const { return isReady; }  // logins are refused until then
  size_t LoginsUnderWay() const { return logins.CountUnderWay(); }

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
  bool LetsPass(LoginPassage& passage, const Ref<Connection>& client);

  float queueProgressBroadcastInterval = 0.75f;
  float loginSpawnMinQuietFps = 59;
  float loginSpawnMaxQuietFrameMs = 16.9f;

  bool isReady = false;
  LoginDesk desk{*this};
  FailedLogins failedLogins;
  LoginQueue logins;
  Cooldown queueProgress;
  LoginPassage spawning{0.1, 0.32f}, loading{0.15, 0.55f};
};
