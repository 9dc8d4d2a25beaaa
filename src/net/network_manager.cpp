/*
 * Passes the scene's settings to the current world's NetServer and NetClient, and ties their end
 * to the world's quitting.
 */
#include "net/network_manager.h"

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/net_server.h"

static const Registered<NetworkManager> registered;

void NetworkManager::Fields(FieldVisitor& field) {
  field("serverAddress", serverAddress);
  field("listenAddress", listenAddress);
  field("port", port);
  field("playerTemplate", playerTemplate);
}

void NetworkManager::OnCreate() {
  NetServer::Current().manager = *this;
  GetWorld().quitting.Add(*this, [this] { OnQuit(); });
}

// `port` must lie within 0 to 65535, as the cast keeps just the low 16 bits.
void NetworkManager::StartServer() { NetServer::Current().Start(listenAddress, uint16_t(port)); }
void NetworkManager::StopServer() { NetServer::Current().Stop(); }
void NetworkManager::Connect() { NetClient::Current().Connect(serverAddress, uint16_t(port)); }

void NetworkManager::OnPlayerRequest(Connection& connection) {
  Object* original = GetWorld().Template(playerTemplate);
  // Without the template the connection gets no player here; the error is logged and nothing is
  // thrown.
  if (!original) return LogError("no such template: ", playerTemplate);
  NetServer::Current().AddPlayer(connection, GetWorld().Instantiate(*original));
}

void NetworkManager::OnQuit() {
  StopServer();
  NetClient::Current().Disconnect();
}
