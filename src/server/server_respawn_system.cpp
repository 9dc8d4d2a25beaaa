/*
 * Handles a sunk player's request to return. OnRequest checks that the ship is dead and starts a
 * routine that waits for the sinking to end. ReturnToSea then picks the map and place, revives the
 * ship, moves it there and tells the client. It can also be called directly, with other hit
 * points.
 */
#include "server/server_respawn_system.h"

#include <algorithm>

#include "combat/player_health.h"
#include "engine/world.h"
#include "market/elite_def.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/player_snapshot.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"
#include "protocol/presence_messages.h"
#include "world/map_zone_manager.h"
#include "world/server_tropical_system.h"

static const Registered<ServerRespawnSystem> registered;
static constexpr double pauseBetweenRequests = 1;

void ServerRespawnSystem::OnStart() {
  NetServer::Current().Handle<RespawnRequestMessage>(
      *this, [this](Connection& client, RespawnRequestMessage&) { OnRequest(client); });
}

// Premium players come back less damaged, the more so with an elite ship.
static int MostHitPoints(const NetIdentity& ship) {
  if (!ship.Get<PlayerInventory>()->IsPremium()) return 1000;
  const int elite = ship.Get<PlayerElite>()->equippedElite;
  // Premium without an elite ship, or with the new player level, gives 2000. These are upper
  // limits: the caller takes the smaller of this and maxHp, so 10,000 for a ship with 4000 at most
  // gives 4000.
  if (elite <= 0 || elite == EliteDef::NewPlayerLevel) return 2000;
  return elite == EliteDef::RatPackLevel ? 3000 : 10'000;
}

void ServerRespawnSystem::OnRequest(Connection& client) {
  if (!client.cooldowns["respawn"].TryBegin(pauseBetweenRequests)) return;
  auto* health = client.Player()->Get<PlayerHealth>();
  if (!health || !health->isDead)
    return client.Send(RespawnResponseMessage{false, "You are not dead!"});
  Start(ReturnOnceSunk(*health));
}

// Whoever sank the ship sees it go down first.
Routine ServerRespawnSystem::ReturnOnceSunk(Ref<PlayerHealth> health) {
  while (health && health->IsSinking()) co_await NextFrame{};
  // Checked again because frames have passed: the player may have left, or the ship may have been
  // revived another way.
  if (!health || !health->isDead || !health->Owner()) co_return;
  ReturnToSea(*health->Owner(), std::min(+health->maxHp, MostHitPoints(*health->Identity())));
}

void ServerRespawnSystem::ReturnToSea(Connection& client, int hitPoints) {
  const NetIdentity& ship = *client.Player();
  auto& health = *ship.Get<PlayerHealth>();
  // Without a recorded map the ship returns on 1-1.
  std::string mapId = health.deathMapId.empty() ? "1-1" : health.deathMapId;
  std::optional<MapPlace> beforeEvent;
  // Who sank on the event's map goes back to the map and position from before it. If the event
  // knows none, a random place on 1-1 has to do.
  if (auto* event = ServerTropicalSystem::Instance(); event && mapId == event->mapId) {
    beforeEvent = event->TryGetPreviousMapForRespawn(client);
    mapId = beforeEvent ? beforeEvent->mapId : "1-1";
    event->OnPlayerRespawnedOutOfTropical(client);
  }
  // At least 1, so that no caller can bring a ship back with 0 hit points.
  health.ServerRespawn(std::max(hitPoints, 1));
  const Vec2 place = beforeEvent ? beforeEvent->position : MapZoneManager::RandomPlaceOn(mapId);
  ship.Get<MapZoneManager>()->ServerTeleportToMap(mapId, place.x, place.y);
  MarkDirty(ship.GetObject());
  client.Send(RespawnResponseMessage{true, "Respawn successful!"});
}
