/*
 * Answers network questions by asking the current world's NetServer or NetClient on each call,
 * keeping nothing here; where either could answer, an active server does.
 */
#include "net/network.h"

#include "engine/log.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/net_server.h"

bool IsServerActive() { return NetServer::Current().IsActive(); }
bool IsClientActive() { return NetClient::Current().IsActive(); }
bool IsClientConnected() { return NetClient::Current().IsConnected(); }
bool IsClientReady() { return NetClient::Current().IsReady(); }
NetIdentity* LocalPlayer() { return NetClient::Current().LocalPlayer(); }

NetIdentity* FindSpawned(uint32_t netId) {
  return IsServerActive() ? NetServer::Current().objects.Find(netId)
                          : NetClient::Current().objects.Find(netId);
}

double NetworkTime() {
  const double now = World::Current().time;
  // A client adds the estimated difference: with an own clock of 97 s and a difference of 3 s it
  // returns 100 s.
  return IsServerActive() ? now : now + NetClient::Current().clock.Difference();
}

bool ServerOnly(const std::source_location& where) {
  if (IsServerActive()) return true;
  LogWarning("[Server] function '", where.function_name(), "' called when server was not active");
  return false;
}
