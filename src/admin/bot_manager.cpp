/*
 * Creates bot ships, deals out their thinking time and supplies them with the list of players to
 * hunt. SpawnBot puts together a ship from the player template and a controller, and OnUpdate
 * walks round the list of controllers, calling AITick for a few in each frame. The controllers
 * come back here for GetHumanPlayersCached and for the kind and amount of ammunition.
 */
#include "admin/bot_manager.h"

#include <algorithm>
#include <cmath>

#include "admin/bot_ai_controller.h"
#include "combat/speed_boost_ability.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "persistence/player_snapshot.h"
#include "player/player_inventory.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

static const Registered<BotManager> registered;

void BotManager::Fields(FieldVisitor& field) {
  field("autoSpawnCount", autoSpawnCount);
  field("mapIds", mapIds);
  field("aiTicksPerSecond", aiTicksPerSecond);
  field("defaultCannonId", defaultCannonId);
  field("defaultCannonCount", defaultCannonCount);
  field("defaultAmmoId", defaultAmmoId);
  field("defaultAmmoCount", defaultAmmoCount);
  field("speedStoneCount", speedStoneCount);
  field("logSpawns", logSpawns);
}

void BotManager::OnStart() {
  if (autoSpawnCount > 0 && IsServerActive()) After(1, [this] { SpawnBots(autoSpawnCount); });
}

void BotManager::SpawnBots(int count) {
  if (!IsServerActive())
    return LogWarning("[BotManager] SpawnBots called but server is not active.");
  for (int i = 0; i < count; ++i) SpawnBot();
  if (logSpawns) Log("[BotManager] Spawned ", count, " bots. Total: ", bots.size());
}

void BotManager::SpawnBot() {
  World& world = GetWorld();
  // `spawned` only grows, even through ClearAllBots, so numbers and ids are not used twice. With
  // two maps the third bot takes index 2 % 2 = 0, number 0003 and id -3. mapIds must not be empty.
  const std::string& map = mapIds[size_t(spawned++) % mapIds.size()];
  std::string number = FormatPadded(spawned, 4);
  const auto& shipTemplate = *world.Template(world.FindFirst<NetworkManager>()->playerTemplate);
  Object& ship = world.Instantiate(shipTemplate, Vec3(MapZoneManager::RandomPlaceOn(map)));
  ship.name = Concat("BOT_", number, '_', map);
  ship.Get<ShipRouteMove>()->SetPlayerInfo("[BOT] " + number, -spawned);
  NetServer::Current().Spawn(ship);
  const Vec2 place = ship.Position().XY();
  ship.Get<MapZoneManager>()->ServerSetMap(map, place.x, place.y);

  auto& inventory = *ship.Get<PlayerInventory>();
  inventory.AddToActive(defaultCannonId, defaultCannonCount);
  inventory.AddAmmo(defaultAmmoId, defaultAmmoCount);
  inventory.AddAmmo(std::string(SpeedBoostAbility::speedStoneId), speedStoneCount);
  auto& bot = ship.Add<BotAIController>();
  // Init takes the ship's present position as its home, so the ship must be in place by now.
  bot.Init(*this, map);
  bots.push_back(bot);
}

void BotManager::ClearAllBots() {
  for (const auto& bot : bots)
    if (bot) GetWorld().Destroy(&bot->GetObject());
  bots.clear();
  if (logSpawns) Log("[BotManager] Cleared all bots.");
}

// A ship in the list can vanish before the next search, so users must test each Ref.
const std::vector<Ref<ShipRouteMove>>& BotManager::GetHumanPlayersCached() {
  if (humanSearch.TryBegin(2)) {
    humans.clear();
    GetWorld().ForEach<ShipRouteMove>([this](ShipRouteMove& ship) {
      if (ship.playerId >= 0 && HasItsStoredState(ship.GetObject())) humans.push_back(ship);
    });
  }
  return humans;
}

void BotManager::OnUpdate() {
  if (bots.empty()) return;
  // 40 bots at 5 ticks need 200 turns a second: 3.6 in a frame of 0.018 seconds, rounded up to 4.
  // A frame of half a second would ask for 100 and gets 40 / 4 = 10. At least one turn is given,
  // so a few bots can think more often than the rate says.
  const double due = std::ceil(aiTicksPerSecond * float(bots.size())) * GetWorld().deltaTime;
  const size_t most = std::max<size_t>(bots.size() / 4, 1);
  for (size_t turns = std::clamp<size_t>(size_t(std::ceil(due)), 1, most);
       turns > 0 && !bots.empty(); --turns) {
    // Taken anew for each turn, as `next` may have passed the end or an erase may have shortened
    // the list.
    next %= bots.size();
    if (bots[next])
      bots[next++]->AITick();
    else
      bots.erase(bots.begin() + long(next));
  }
}
