/*
 * Starts the logout of players whose ships have neither moved nor fought for afkTimeout. Each
 * check compares a ship with what was noted for its connection at the previous one, and the note
 * goes when the connection closes.
 */
#include "server/server_afk_system.h"

#include <algorithm>

#include "combat/player_health.h"
#include "engine/fields.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "server/server_logout_system.h"
#include "world/ship_route_move.h"

static const Registered<ServerAfkSystem> registered;

void ServerAfkSystem::Fields(FieldVisitor& field) {
  field("afkTimeout", afkTimeout);
  field("afkCheckInterval", afkCheckInterval);
}

void ServerAfkSystem::OnStart() {
  NetServer::Current().connectionClosed.Add(
      *this, [this](Connection& client) { players.erase(client.id); });
}

void ServerAfkSystem::OnUpdate() {
  const double now = GetWorld().time;
  if (!IsServerActive() || !check.TryBegin(std::max(afkCheckInterval, 1.f))) return;
  auto* logouts = GetWorld().FindFirst<ServerLogoutSystem>();
  NetServer::Current().ForEachConnection([&](Connection& client) {
    const NetIdentity* ship = client.Player();
    if (!ship) return;
    // A connection seen with a ship for the first time starts at now and so has the full timeout
    // ahead.
    Player& player = players.try_emplace(client.id, Player{now}).first->second;
    NoteActivity(player, *ship);
    // The flag is set only once the timeout is reached, so the logout starts once per idle spell.
    if (now - player.lastActivity < afkTimeout || std::exchange(player.isToldToLeave, true)) return;
    logouts->StartLogoutForConnection(client);
  });
}

void ServerAfkSystem::NoteActivity(Player& player, const NetIdentity& ship) const {
  double last = player.lastActivity;
  const auto* mover = ship.Get<ShipRouteMove>();
  const Vec3 position = ship.GetObject().Position();
  // The exchange stands first so that the new position is stored in any case.
  if (std::exchange(player.position, position) != position || (mover && mover->netMoving))
    last = GetWorld().time;
  last = std::max(last, PlayerHealth::GetLastFightTime(ship));
  if (last > player.lastActivity) player.isToldToLeave = false;
  player.lastActivity = last;
}
