#pragma once
#include <functional>
#include <memory>
#include <optional>

#include "admin/ban_list.h"
#include "engine/cooldown.h"
#include "engine/routine.h"
#include "persistence/accounts.h"
#include "persistence/player_load.h"

class Connection;
class NetIdentity;
class Object;
class ServerManager;
struct LoginRequest;

// The narrow places on the way into the world: logins pass one at a time, with a pause after each,
// and none while the server falls behind.
class LoginPassage {
 public:
  LoginPassage(double retryPause, float progress) : retryPause(retryPause), progress(progress) {}
  bool LetsPass(const Ref<Connection>& client, bool isServerQuick);

 private:
  const double retryPause;
  const float progress;  // of a login that waits here
  Cooldown trying;
};

// One player's way from the head of the queue into the open world. Whatever ends it early leaves
// nothing behind: the ship goes unsaved, as long as it lacks a part of its stored state. Only a
// ship that was at sea is brought back there even without its client, so that no login ends a
// fight.
class Login : public Referable {
 public:
  Login(ServerManager& server, std::shared_ptr<const LoginRequest> request);

  Routine Run();
  void EndIfUnfinished();  // after a step has failed

 private:
  bool IsClientHere() const;
  bool IsShipHere() const;
  void Tell(float progress, const char* status);
  void Refuse(const std::string& why);
  void RefuseUnverified();
  void GetShip();
  void ShowShip();

  // Keeps what another thread finds out, if the login still goes on by then.
  template <class T>
  std::function<void(T)> Into(std::optional<T> Login::*place) {
    return [login = Ref<Login>(this), place](T result) {
      if (login) (*login).*place = std::move(result);
    };
  }

  ServerManager& server;
  std::shared_ptr<const LoginRequest> request;
  Ref<Connection> client;  // none once the login is over
  std::optional<BanSystem::BanCheckResult> ban;
  std::optional<LoginResult> account;
  std::optional<PlayerLoadResult> stored;
  Ref<NetIdentity> ship;
  bool isBackInTime = false;  // the ship was still at sea
};
