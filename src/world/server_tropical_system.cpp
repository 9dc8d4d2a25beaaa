/*
 * Runs the event from the request to enter until the way home. Entry and exit share one path: a
 * request passes its cooldown, CountDown starts the wait, and its callback moves the ship at the
 * end. Enter keeps the old place in waysBack and in the database, and the ways out forget it in
 * both once the player has his new place. Kills raise killCount up to the target, which calls the
 * boss; while he is afloat the count rests, and his end sets it to zero. Players on the map learn
 * of this through StateFor and the boss messages.
 */
#include "world/server_tropical_system.h"

#include <algorithm>

#include "combat/player_health.h"
#include "engine/colliders.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/record.h"
#include "npc/npc_ship.h"
#include "persistence/database_manager.h"
#include "protocol/event_map_messages.h"
#include "world/map_player_tracker.h"
#include "world/map_zone_manager.h"
#include "world/ship_identity.h"

static const Registered<ServerTropicalSystem> registered;

static constexpr uint8_t entering = 1, leaving = 2;  // kinds of countdown
static constexpr uint8_t bossAppears = 1, bossSinks = 2;

ServerTropicalSystem* ServerTropicalSystem::Instance() {
  return World::Current().FindFirst<ServerTropicalSystem>();
}

void ServerTropicalSystem::Fields(FieldVisitor& field) {
  field("enterRequestCooldown", enterRequestCooldown);
  field("leaveRequestCooldown", leaveRequestCooldown);
  field("parkMovingShipBeforeCountdown", countdown.parksMovingShip);
  field("tropicalParkingCells", countdown.parkingCells);
  field("tropicalParkingSearchRadius", countdown.parkingSearchRadius);
  field("tropicalParkingMaxWait", countdown.parkingMaxWait);
  field("tropicalSpawnRadius", tropicalSpawnRadius);
  field("bossTemplate", bossType.templateName);
  field("bossName", bossType.npcName);
  field("bossHp", bossType.hp);
  field("bossDamage", bossType.npcDamage);
  field("bossGoldReward", bossType.gold);
  field("bossPearlsReward", bossType.pearls);
  field("bossExpReward", bossType.exp);
}

static DatabaseManager& Database() { return *World::Current().FindFirst<DatabaseManager>(); }

static bool IsInside(const NetIdentity& ship) {
  return ship.Get<MapZoneManager>()->currentMapId == ServerTropicalSystem::mapId;
}
static bool IsSunk(const NetIdentity& ship) { return ship.Get<PlayerHealth>()->isDead; }

bool ServerTropicalSystem::IsBossAfloat() const { return boss && !boss->isDead; }

template <class M>
static void TellPlayersInside(const M& message) {
  for (const NetIdentity* ship :
       MapPlayerTracker::TryGetPlayersSnapshotInMap(ServerTropicalSystem::mapId))
    if (Connection* client = ship->Owner()) client->Send(message);
}

void ServerTropicalSystem::OnStart() {
  NetServer& net = NetServer::Current();
  net.Handle<TropicalLeaveRequestMessage>(
      *this, [this](Connection& client, auto&) { OnLeaveRequest(client); });
  net.Handle<TropicalCancelMessage>(*this, [this](Connection& client, auto&) { OnCancel(client); });
  Every(1, 1, [this] { TellPlayersInside(StateFor(true)); });
}

bool ServerTropicalSystem::RequestEnter(Connection& client, std::function<void()> onFinishSuccess) {
  Cooldown& pause = client.cooldowns["event.enter"];
  if (pause.IsRunning() || IsInside(*client.Player())) return false;
  // The player may have reached the map in another way while the countdown ran, so his place is
  // checked again; in that case onFinishSuccess isn't called either.
  const auto enter = [this, onFinishSuccess = std::move(onFinishSuccess)](Connection& guest) {
    if (IsInside(*guest.Player())) return;
    Enter(guest);
    onFinishSuccess();
  };
  if (!CountDown(client, entering, enter)) return false;
  pause.Begin(enterRequestCooldown);
  return true;
}

void ServerTropicalSystem::OnLeaveRequest(Connection& client) {
  Cooldown& pause = client.cooldowns["event.leave"];
  if (pause.IsRunning() || !IsInside(*client.Player())) return;
  // SendBack tests again at the end whether the player is there and afloat, as he may sink while
  // he waits.
  if (CountDown(client, leaving, [this](Connection& guest) { SendBack(guest); }))
    pause.Begin(leaveRequestCooldown);
}

static constexpr TropicalCountdownMessage noCountdown{0, CalmCountdown::brokenOff};

// A player has one countdown at a time, of whichever kind: a new request is refused while one
// runs, and doesn't replace it.
bool ServerTropicalSystem::CountDown(Connection& client, uint8_t kind, CalmCountdown::Leave leave) {
  if (IsSunk(*client.Player()) || countdown.IsRunning(client)) return false;
  const auto tell = [kind](Connection& player, int secondsLeft) {
    player.Send(secondsLeft == CalmCountdown::brokenOff
                    ? noCountdown
                    : TropicalCountdownMessage{kind, secondsLeft});
  };
  // The end of the countdown is sent before leave runs, and so ahead of what the move itself
  // sends.
  countdown.Begin(client, tell, [leave = std::move(leave)](Connection& player) {
    player.Send(noCountdown);
    leave(player);
  });
  return true;
}

void ServerTropicalSystem::OnCancel(Connection& client) {
  if (!countdown.Stop(client)) return;
  // On the event's map the countdown is taken for one to leave, and that cooldown starts afresh.
  // The one for entering simply runs on from the request.
  if (IsInside(*client.Player())) client.cooldowns["event.leave"].Begin(leaveRequestCooldown);
  client.Send(noCountdown);
}

// What is stored must never say that a player is there, and not whence he came. So the way back is
// stored before the new place, and forgotten after the next one.
void ServerTropicalSystem::Enter(Connection& client) {
  const NetIdentity& ship = *client.Player();
  auto& map = *ship.Get<MapZoneManager>();
  const int playerId = ShipIdentity::PlayerIdOf(ship);
  // Taken before the teleport, which changes the map and the position read here.
  const MapPlace& here = waysBack[playerId] = {map.currentMapId, ship.GetObject().Position().XY()};
  Database().SaveTropicalReturnState(playerId, true, here);

  const Vec2 middle = MapZoneManager::GetMapBounds(mapId)->WorldBounds().center.XY();
  // With a radius of 50, a random (0.6, -0.2) puts the ship at (30, -10) from the middle.
  const Vec2 arrival = middle + tropicalSpawnRadius * GetWorld().random.InUnitCircle();
  map.ServerTeleportToMap(mapId, arrival.x, arrival.y);
  client.Send(StateFor(true));
}

bool ServerTropicalSystem::SendBack(Connection& client) {
  const NetIdentity& ship = *client.Player();
  if (!IsInside(ship) || IsSunk(ship)) return false;
  // Without a stored way back the default MapPlace is the destination. The value is a copy, so
  // forgetting the entry afterwards doesn't touch it.
  const MapPlace place = TryGetPreviousMapForRespawn(client).value_or(MapPlace());
  ship.Get<MapZoneManager>()->ServerTeleportToMap(place.mapId, place.position.x, place.position.y);
  OnPlayerRespawnedOutOfTropical(client);
  client.Send(StateFor(false));
  return true;
}

// Works on the loaded record alone: the way back comes from beforeEvent, not from waysBack, and
// the new position is saved before the way back is cleared. A record without hit points is left as
// it was loaded.
void ServerTropicalSystem::SendBack(PlayerLoadResult& player) {
  if (player.mapId != mapId || player.hp <= 0) return;
  const MapPlace place = player.beforeEvent.value_or(MapPlace());
  player.mapId = place.mapId;
  player.posX = place.position.x;
  player.posY = place.position.y;
  Database().SaveMapPosition(player.playerId, player.mapId, player.posX, player.posY);
  ForgetWayBack(player.playerId);
}

std::optional<MapPlace> ServerTropicalSystem::TryGetPreviousMapForRespawn(
    const Connection& client) const {
  const auto way = waysBack.find(ShipIdentity::PlayerIdOf(*client.Player()));
  return way == waysBack.end() ? std::nullopt : std::optional(way->second);
}

void ServerTropicalSystem::OnPlayerRespawnedOutOfTropical(const Connection& client) {
  ForgetWayBack(ShipIdentity::PlayerIdOf(*client.Player()));
}

void ServerTropicalSystem::ForgetWayBack(int playerId) {
  waysBack.erase(playerId);
  Database().ClearTropicalReturnState(playerId);
}

TropicalStateMessage ServerTropicalSystem::StateFor(bool isInside) const {
  return {killCount, killTarget, isInside, IsBossAfloat()};
}

void ServerTropicalSystem::OnTropicalNpcKilled(Vec3 deathPosition) {
  if (IsBossAfloat()) return;
  // At 74 a kill gives 75 and calls the boss. If he can't appear for want of a template, the count
  // stays at 75 and the next kill tries again.
  killCount = std::min(killCount + 1, killTarget);
  if (killCount == killTarget) SpawnBoss(deathPosition);
  TellPlayersInside(StateFor(true));
}

void ServerTropicalSystem::SpawnBoss(Vec3 wreck) {
  const Object* original = GetWorld().Template(bossType.templateName);
  if (!original) return LogWarning("The event's boss has no template and can't appear.");
  Object& object = GetWorld().Instantiate(*original, Vec3(wreck.XY()));
  auto& ship = *object.Get<NpcShip>();
  // Type, map and marks are set before Spawn hands the ship to the network, and boss before the
  // caller sends the state, which then shows him afloat.
  bossType.SetUp(ship, mapId);
  ship.isTropicalBoss = true;
  ship.isAdmiralBoss = true;
  boss = ship;
  ship.Identity()->isSeenFromAfar = true;  // he is hunted by the minimap
  NetServer::Current().Spawn(object);
  TellPlayersInside(TropicalBossEventMessage{bossAppears, object.Position(), bossType.npcName});
}

// Expects the boss to be marked dead already: StateFor looks at the ship itself, and would
// otherwise report him afloat beside a count of zero.
void ServerTropicalSystem::OnTropicalBossKilled() {
  killCount = 0;
  TellPlayersInside(TropicalBossEventMessage{.kind = bossSinks});
  TellPlayersInside(StateFor(true));
}
