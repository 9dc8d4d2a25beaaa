/*
 * Answers logout requests with a countdown, or with an immediate logout if the ship is sunk.
 * StartLogoutForConnection uses the same countdown for players whom the server sends away. Both
 * ways end in LogOut, which stores the ship, takes it out of the world and closes the connection.
 */
#include "server/server_logout_system.h"

#include <algorithm>

#include "combat/player_health.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "protocol/presence_messages.h"
#include "server/server_login_system.h"
#include "world/server_tropical_system.h"
#include "world/ship_route_move.h"

static const Registered<ServerLogoutSystem> registered;
static constexpr int leastLogoutTime = 10;

void ServerLogoutSystem::Fields(FieldVisitor& field) {
  field("logoutTime", countdown.seconds);
  field("logoutRequestCooldown", logoutRequestCooldown);
  field("parkMovingShipBeforeLogout", countdown.parksMovingShip);
  field("logoutParkingCells", countdown.parkingCells);
  field("logoutParkingSearchRadius", countdown.parkingSearchRadius);
  field("logoutParkingMaxWait", countdown.parkingMaxWait);
}

void ServerLogoutSystem::OnStart() {
  // A smaller configured time is raised: 3 becomes 10. This comes before the handlers that can
  // start a countdown are registered.
  countdown.seconds = std::max(countdown.seconds, leastLogoutTime);
  NetServer& net = NetServer::Current();
  net.Handle<LogoutRequestMessage>(
      *this, [this](Connection& client, LogoutRequestMessage&) { OnRequest(client); });
  net.Handle<LogoutCancelMessage>(
      *this, [this](Connection& client, LogoutCancelMessage&) { OnCancel(client); });
}

void ServerLogoutSystem::OnRequest(Connection& client) {
  if (!client.cooldowns["logout"].TryBegin(logoutRequestCooldown)) return;
  const auto* health = client.Player()->Get<PlayerHealth>();
  if (health && health->isDead) {
    Log("PLAYER INSTANT LOGOUT (dead)");
    return LogOut(client);
  }
  StartLogoutForConnection(client);
}

static void Tell(Connection& client, int secondsLeft) {
  client.Send(LogoutCountdownMessage{secondsLeft});
}

void ServerLogoutSystem::OnCancel(Connection& client) {
  // A cancel starts the same pause as a request, so a new request right after it is refused.
  client.cooldowns["logout"].Begin(logoutRequestCooldown);
  if (countdown.Stop(client)) Tell(client, CalmCountdown::brokenOff);
}

void ServerLogoutSystem::StartLogoutForConnection(Connection& client) {
  // Asking again doesn't start the running countdown anew.
  if (countdown.IsRunning(client)) return;
  countdown.Begin(client, Tell, [this](Connection& leaver) { LogOut(leaver); });
}

void ServerLogoutSystem::LogOut(Connection& client) {
  if (NetIdentity* identity = client.Player()) {
    Object& ship = identity->GetObject();
    // Sending the player back from the event comes before the save, so that the ship is stored as
    // it is afterwards.
    if (auto* event = ServerTropicalSystem::Instance()) event->SendBack(client);
    auto* database = GetWorld().FindFirst<DatabaseManager>();
    database->SaveAllPlayerDataDirect(ship);
    const int playerId = ship.Get<ShipRouteMove>()->playerId;
    database->RemoveFromCache(playerId);
    // The login is forgotten before the connection closes: HandleDisconnect then finds no entry
    // and leaves no ship behind.
    ServerLoginSystem::ForceRemove(playerId);
    GetWorld().Destroy(&ship);
  }
  client.Close();
}
