/*
 * Keeps one entry per account, which holds either a live connection or a ship left behind with a
 * countdown. RegisterConnection makes the entry, HandleDisconnect turns it from the connection to
 * the ship, and OnUpdate removes the ship once its time is up. TakeOver cuts that wait short when
 * the account logs in again. Remove doesn't touch the entries, so its callers erase them.
 */
#include "server/server_login_system.h"

#include <algorithm>
#include <unordered_map>

#include "combat/player_health.h"
#include "combat/running_times.h"
#include "combat/ship_repair_system.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/guard.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "protocol/login_messages.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

static const Registered<ServerLoginSystem> registered;

namespace {
struct User {
  Ref<Connection> connection;  // or else:
  Ref<Object> ship;
  double secondsLeft = 0;
};
const PerWorld<std::unordered_map<int, User>> users;  // by account
}  // namespace

static bool IsSunk(const Object& ship) {
  const auto* health = ship.Get<PlayerHealth>();
  return health && health->isDead;
}
static bool IsFighting(const Object& ship) {
  static constexpr double fightSeconds = 10;
  const auto* health = ship.Get<PlayerHealth>();
  return health && !health->isDead &&
         World::Current().time - health->lastDamagedTime < fightSeconds;
}
static int PlayerIdOf(const Object& ship) {
  const auto* identity = ship.Get<ShipIdentity>();
  return identity ? identity->playerId : 0;
}
static std::string MapOf(const Object& ship) {
  const auto* map = ship.Get<MapZoneManager>();
  return map ? map->currentMapId.Get() : "";
}

// The map is keyed by account, so a search by connection walks through the entries.
static auto FindUser(const Connection& connection) {
  return std::find_if(users->begin(), users->end(),
                      [&](const auto& entry) { return entry.second.connection == &connection; });
}

bool ServerLoginSystem::IsLoggedIn(const Connection& connection) {
  return FindUser(connection) != users->end();
}

void ServerLoginSystem::RegisterConnection(int playerId, Connection& connection) {
  (*users)[playerId] = {connection};
}

void ServerLoginSystem::ForceRemove(int playerId) { users->erase(playerId); }

void ServerLoginSystem::Fields(FieldVisitor& field) { field("logoutTime", logoutTime); }

// HandleDisconnect files the old player's ship under this id, so that the lookup further down
// finds it along with ships whose connection closed earlier. A sunk ship is already gone by then,
// and the result is false unless another was left.
bool ServerLoginSystem::TakeOver(int playerId) {
  NetServer::Current().ForEachConnection([&](Connection& old) {
    if (!old.Player() || PlayerIdOf(old.Player()->GetObject()) != playerId) return;
    old.Send(LoginResponseMessage{false, "Account logged in from another location"});
    HandleDisconnect(old);
    // Another login is still loading this one.
    if (old.Player()) GetWorld().Destroy(&old.Player()->GetObject());
    old.Close();
  });
  Object* ship = GetOfflineShipByPlayerId(playerId);
  if (!ship) return false;
  Remove(*ship);
  ForceRemove(playerId);
  return true;
}

// During the shutdown everybody has been saved before.
static void Save(Object& ship) {
  auto& database = *ship.GetWorld().FindFirst<DatabaseManager>();
  if (!database.IsShuttingDown()) database.SaveAllPlayerDataDirect(ship);
}

void ServerLoginSystem::HandleDisconnect(Connection& connection) {
  const auto user = FindUser(connection);
  if (user == users->end()) return;
  // Without a player object there is no ship to keep, so the login is simply forgotten.
  if (!connection.Player()) {
    users->erase(user);
    return;
  }
  Object& ship = connection.Player()->GetObject();
  if (auto* repair = ship.Get<ShipRepairSystem>()) repair->CancelRepairFromServer();
  if (IsSunk(ship)) {
    users->erase(user);
    return Remove(ship);
  }
  // Saved now as well as in Remove, so that what was reached up to the disconnect is stored while
  // the ship is still waiting.
  Save(ship);
  NetServer::Current().DetachPlayer(connection);
  user->second = {nullptr, ship, logoutTime};
}

// Takes the ship out of the world. The save has to come before the cache entry and the ship go,
// since it reads from the ship.
void ServerLoginSystem::Remove(Object& ship) {
  const int playerId = PlayerIdOf(ship);
  Save(ship);
  if (HasItsStoredState(ship)) RunningTimes::Keep(ship);  // else they are still kept
  GetWorld().FindFirst<DatabaseManager>()->RemoveFromCache(playerId);
  GetWorld().Destroy(&ship);
}

void ServerLoginSystem::OnUpdate() {
  for (auto at = users->begin(); at != users->end();) {
    User& user = at->second;
    // IsFighting holds for 10 seconds after a hit, and the time is set back on each frame of
    // these. With logoutTime at 90, a ship last hit at second 0 leaves at about second 100. A sunk
    // ship doesn't count as fighting, so its time runs on.
    if (user.ship && IsFighting(*user.ship)) user.secondsLeft = logoutTime;
    user.secondsLeft -= GetWorld().deltaTime;
    // Entries with a connection stay whatever their time says. One with neither connection nor
    // ship is dropped without a save.
    if (user.connection || (user.ship && user.secondsLeft > 0)) {
      ++at;
      continue;
    }
    if (user.ship) Remove(*user.ship);
    // Erasing yields the next entry, so the loop steps forward only for those that stay.
    at = users->erase(at);
  }
}

static void ForEachShip(auto&& visit) {
  for (auto& [playerId, user] : *users)
    if (user.ship) visit(*user.ship);
}
static void ForEachShipAfloat(auto&& visit) {
  ForEachShip([&](Object& ship) {
    if (!IsSunk(ship)) visit(ship);
  });
}

Object* ServerLoginSystem::GetOfflineShipByPlayerId(int playerId) {
  const auto user = users->find(playerId);
  return user == users->end() ? nullptr : user->second.ship.Get();
}

int ServerLoginSystem::GetOfflineShipCountInMap(std::string_view mapId) {
  int count = 0;
  ForEachShipAfloat([&](Object& ship) { count += EqualsIgnoreCase(MapOf(ship), mapId); });
  return count;
}

int ServerLoginSystem::GetOfflineShipsSnapshot(std::vector<Object*>& ships) {
  ships.clear();
  ForEachShipAfloat([&](Object& ship) { ships.push_back(&ship); });
  return int(ships.size());
}

void ServerLoginSystem::SaveAllOfflineShips(DatabaseManager& database) {
  ForEachShip([&](Object& ship) {
    // Sunk ships are saved too. The guard lets the loop go on to the other ships when one fails,
    // and the server is then told to quit with code 1.
    if (!Guard(this, "SaveOfflineShip", [&] { database.SaveAllPlayerDataDirect(ship); }))
      GetWorld().Quit(1);
  });
}
