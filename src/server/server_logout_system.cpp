#include "server/server_logout_system.h"

#include <algorithm>

#include "combat/player_health.h"
#include "combat/ship_repair_system.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "protocol/presence_messages.h"
#include "server/game_network_manager.h"
#include "server/server_login_system.h"
#include "world/ship_route_move.h"

static const Registered<ServerLogoutSystem> registered;
static constexpr int leastLogoutTime = 10, looksPerSecond = 4, cancelled = -1;
static constexpr double secondsBetweenLooks = 1.0 / looksPerSecond;

void ServerLogoutSystem::Fields(FieldVisitor& field) {
  field("logoutTime", logoutTime);
  field("logoutRequestCooldown", logoutRequestCooldown);
  field("parkMovingShipBeforeLogout", parkMovingShipBeforeLogout);
  field("logoutParkingCells", logoutParkingCells);
  field("logoutParkingSearchRadius", logoutParkingSearchRadius);
  field("logoutParkingMaxWait", logoutParkingMaxWait);
}

void ServerLogoutSystem::OnStart() {
  NetServer& net = NetServer::Current();
  net.Handle<LogoutRequestMessage>(
      *this, [this](Connection& client, LogoutRequestMessage&) { OnRequest(client); });
  net.Handle<LogoutCancelMessage>(
      *this, [this](Connection& client, LogoutCancelMessage&) { OnCancel(client); });
  net.connectionClosed.Add(*this, [this](Connection& client) { countdowns.erase(client.id); });
}

static ShipRouteMove* ShipOf(const Connection& client) {
  return client.Player() ? client.Player()->Get<ShipRouteMove>() : nullptr;
}
static bool IsMoving(const Connection& client) {
  const auto* ship = ShipOf(client);
  return ship && ship->netMoving;
}
static bool HasFoughtSince(const Connection& client, double time) {
  return client.Player() && PlayerHealth::GetLastFightTime(*client.Player()) > time;
}
static void StopRepair(const Connection& client) {
  auto* repair = client.Player() ? client.Player()->Get<ShipRepairSystem>() : nullptr;
  if (repair) repair->CancelRepairFromServer();
}

void ServerLogoutSystem::OnRequest(Connection& client) {
  if (!client.cooldowns["logout"].TryBegin(logoutRequestCooldown)) return;
  const auto* health = client.Player()->Get<PlayerHealth>();
  if (health && health->isDead) {
    Log("PLAYER INSTANT LOGOUT (dead)");
    return LogOut(client);
  }
  RoutineHandle& countdown = countdowns[client.id];
  if (countdown.IsRunning()) return;

  StopRepair(client);
  auto* ship = ShipOf(client);
  const bool isParking =
      ship && parkMovingShipBeforeLogout && ship->netMoving &&
      ship->ServerTryStartLogoutParkingMove(logoutParkingCells, logoutParkingSearchRadius);
  if (ship && !isParking) ship->ForceStopAllMovement();
  countdown = Start(CountDown(client, isParking));
}

void ServerLogoutSystem::OnCancel(Connection& client) {
  client.cooldowns["logout"].Begin(logoutRequestCooldown);
  RoutineHandle& countdown = countdowns[client.id];
  if (!countdown.IsRunning()) return;
  countdown.Stop();
  client.Send(LogoutCountdownMessage{cancelled});
}

void ServerLogoutSystem::StartLogoutForConnection(Connection& client) {
  RoutineHandle& countdown = countdowns[client.id];
  if (countdown.IsRunning()) return;
  StopRepair(client);
  if (auto* ship = ShipOf(client)) ship->ForceStopAllMovement();
  countdown = Start(CountDown(client, false));
}

Routine ServerLogoutSystem::CountDown(Ref<Connection> client, bool isParking) {
  const double start = GetWorld().time;
  int secondsLeft = std::max(logoutTime, leastLogoutTime);
  const auto isDisturbed = [&] {
    return (!isParking && IsMoving(*client)) || HasFoughtSince(*client, start);
  };
  if (isParking) {
    client->Send(LogoutCountdownMessage{secondsLeft});
    while (client && IsMoving(*client) && !isDisturbed() &&
           GetWorld().time < start + logoutParkingMaxWait)
      co_await Seconds{secondsBetweenLooks};
    if (!client) co_return;
    if (auto* ship = ShipOf(*client)) ship->ForceStopAllMovement();
    isParking = false;
  }
  double nextLook = GetWorld().time;
  for (; secondsLeft > 0 && !isDisturbed(); --secondsLeft) {
    client->Send(LogoutCountdownMessage{secondsLeft});
    for (int look = 0; look < looksPerSecond && !isDisturbed(); ++look) {
      nextLook += secondsBetweenLooks;
      co_await Seconds{nextLook - GetWorld().time};
      if (!client) co_return;
    }
  }
  while (client && lastLogoutFrame == GetWorld().frame) co_await NextFrame{};
  if (!client) co_return;
  if (isDisturbed()) co_return client->Send(LogoutCountdownMessage{cancelled});
  lastLogoutFrame = GetWorld().frame;
  LogOut(*client);
}

void ServerLogoutSystem::LogOut(Connection& client) {
  if (NetIdentity* identity = client.Player()) {
    Object& ship = identity->GetObject();
    GameNetworkManager::LeaveEventMap(client);
    auto* database = GetWorld().FindFirst<DatabaseManager>();
    database->SaveAllPlayerDataDirect(ship);
    database->RemoveFromCache(ship.Get<ShipRouteMove>()->playerId);
    GetWorld().Destroy(&ship);
  }
  ServerLoginSystem::ForceRemove(ServerLoginSystem::GetUsername(client));
  client.Close();
}
