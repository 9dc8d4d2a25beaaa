#pragma once
#include <string>
#include <unordered_map>

#include "server/login_nonces.h"

class Connection;
class ServerManager;
struct LoginMessage;
struct LoginRequest;
struct RegisterMessage;

// Where clients without a player are received. It hands out nonces, registers accounts, and lets
// sound logins join the queue; whoever is refused learns why, and who wants nothing has to leave.
class LoginDesk {
 public:
  explicit LoginDesk(ServerManager& server) : server(server) {}

  void Open();
  void Forget(const Connection& client);

 private:
  struct Registration {
    double at;
    bool isUnderWay = false;
    double doneAt = 0;
  };

  void OnLogin(Connection& client, LoginMessage& message);
  void OnRegister(Connection& client, RegisterMessage& message);
  // What is wrong with a request, or none.
  const char* FaultOf(LoginRequest& request, const std::string& clientVersion);
  bool IsRegistering(const Connection& client) const;
  void CloseIdleConnections();

  ServerManager& server;
  LoginNonces nonces;
  std::unordered_map<ConnectionId, Registration> registrations;  // the last of each connection
};
