#pragma once
#include "npc/npc_auto_wander.h"
#include "npc/npc_ship.h"
#include "world/map_zone_manager.h"
#include "world/sea_test.h"

// Players' ships and targets near each other, on a sea map. Places are counted from its middle.
struct Fight : Sea {
  explicit Fight(std::string mapId = "2-1") : mapId(std::move(mapId)) {}

  Vec2 Middle() const { return MapZoneManager::GetMapBounds(mapId)->WorldBounds().center.XY(); }

  World& Join(Vec2 place, WorldSetup setup = {}) {
    World& client = Sea::Join(setup);
    ServerShip(client).SetPlayerInfo("Anne", int(clients.size()));
    Part<MapZoneManager>(client).ServerSetMap(mapId, Middle().x, Middle().y);
    Place(client, place);
    StepFor(0.2);
    return client;
  }
  void Place(World& client, Vec2 place) {
    ServerShip(client).ForceTeleportSnap(Vec3(Middle() + place), 0);
  }
  NpcShip& SpawnNpc(Vec2 place, int hp = 1'000'000) {
    Object& object = server.Instantiate(*server.Template("NpcSloop"), Vec3(Middle() + place));
    auto& ship = *object.Get<NpcShip>();
    ship.mapId = mapId;
    ship.hp = ship.maxHp = hp;
    ship.npcAttackRange = 0.01f;  // it bears it patiently
    NetServer::Current().Spawn(object);
    server.Destroy(object.Get<NpcAutoWander_UseShipRouteMove>());
    StepFor(0.2);
    return ship;
  }

  template <class T>
  T& Part(World& client) {
    return *ServerShip(client).Get<T>();
  }
  // A player's own ship, on his client.
  template <class T>
  T& Own(World& client) {
    return *OwnShip(client).Get<T>();
  }
  // Something of the server's as a client sees it.
  NetIdentity& Seen(World& client, const NetComponent& thing) {
    WorldScope scope(client);
    return *FindSpawned(thing.NetId());
  }
  // Lets the player's client give an order, and the server hear it.
  void Order(World& client, auto&& order) {
    {
      WorldScope scope(client);
      order();
    }
    Step();
    Step();
  }

  const std::string mapId;
};
