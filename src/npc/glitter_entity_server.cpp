/*
 * Runs flotsam on the server: a piece waits to be collected, pays one reward, hides for
 * respawnTime and comes up again at a newly drawn place. There are two ways to collect, the
 * server's own lookout from ServerTickGlitter and a client's CmdRequestPickup, and both end in
 * TryPickupForConnection, which checks the ship and pays out. isActive tells the two phases apart
 * and keeps a piece from paying twice. OnServerStart registers it for ticks, and OnServerStop
 * takes it out.
 */
#include <algorithm>

#include "engine/colliders.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "npc/animal_spawner.h"
#include "npc/glitter_entity.h"
#include "npc/server_entity_tick_manager.h"
#include "persistence/database_manager.h"
#include "player/player_inventory.h"
#include "quests/quest_manager.h"
#include "visibility/match_distance_interest_management.h"
#include "world/map_player_tracker.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

static const Registered<GlitterEntity> registered;

static constexpr double requestPause = 0.5, lookoutPause = 0.45;  // seconds

void GlitterValues::Fields(FieldVisitor& field) {
  field("pickupRadius", pickupRadius);
  field("stopPickupRadius", stopPickupRadius);
  field("respawnTime", respawnTime);
  field("pearlsMin", pearlsMin);
  field("pearlsMax", pearlsMax);
  field("expMin", expMin);
  field("expMax", expMax);
  field("goldMin", goldMin);
  field("goldMax", goldMax);
  field("speedStoneMin", speedStoneMin);
  field("speedStoneMax", speedStoneMax);
  field("steelHarpoonMin", steelHarpoonMin);
  field("steelHarpoonMax", steelHarpoonMax);
}

void GlitterEntity::Fields(FieldVisitor& field) {
  GlitterValues::Fields(field);
  field("mapId", mapId);
}

void GlitterEntity::OnServerStart() {
  Identity()->SetGroup(MapZoneManager::MapIdToGuid(mapId));
  ServerEntityTickManager::RegisterGlitter(*this);
}
void GlitterEntity::OnServerStop() { ServerEntityTickManager::UnregisterGlitter(*this); }

// It drifts near guild islands, too.
Vec3 GlitterEntity::FindPlace(const std::string& map) {
  return AnimalSpawner::GetRandomGridPosition(MapZoneManager::GetMapBounds(map), {}, 50, "");
}

bool GlitterEntity::IsWithinReach(Vec3 ship) const {
  // With the default 3 and 0.55 the reach is 0.55; anything below 0.05 is raised to that, so even
  // a setting of 0 leaves some reach. The distance ignores z and is compared squared, which saves
  // a root.
  const float reach = std::max(std::min(pickupRadius, stopPickupRadius), 0.05f);
  return (GetObject().Position() - ship).XY().SquaredLength() <= reach * reach;
}

void GlitterEntity::ServerTickGlitter(float seconds) {
  // On a map without players neither the lookout nor the respawn timer goes on.
  if (!mapId->empty() && !MapPlayerTracker::HasPlayersInMap(mapId)) return;
  if (isActive) {
    if (lookout.TryBegin(lookoutPause)) TryAutoPickupNearbyPlayer();
  } else if ((respawnTimer -= seconds) <= 0) {
    Reappear();
  }
}

void GlitterEntity::TryAutoPickupNearbyPlayer() {
  for (NetIdentity* ship : MapPlayerTracker::TryGetPlayersSnapshotInMap(mapId))
    if (IsWithinReach(ship->GetObject().Position()) && ship->Owner() &&
        TryPickupForConnection(*ship->Owner()))
      return;
}

void GlitterEntity::OnPickupRequest(Connection& player) {
  // isActive comes first, so that requests for a hidden piece leave no entry in the map. The pause
  // counts for each connection on its own, so one player's requests don't hold up another's.
  if (isActive && requests[player.id].TryBegin(requestPause)) TryPickupForConnection(player);
}

bool GlitterEntity::TryPickupForConnection(Connection& player) {
  NetIdentity* ship = player.Player();
  // The client tests the reach before asking, but its view may lag, so map, distance and
  // standstill are tested here on the server's data.
  if (!ServerOnly() || !isActive || !ship || !HasItsStoredState(ship->GetObject()) ||
      ship->Get<MapZoneManager>()->currentMapId != mapId ||
      !IsWithinReach(ship->GetObject().Position()) || ship->Get<ShipRouteMove>()->netMoving)
    return false;
  TargetShowReward.To(player, GiveRandomReward(*ship));
  ship->Get<QuestManager>()->OnGlitterCollected();
  isActive = false;
  respawnTimer = respawnTime;
  // The next appearance starts without old pauses, and entries of connections long gone don't pile
  // up.
  requests.clear();
  return true;
}

std::string GlitterEntity::GiveRandomReward(NetIdentity& ship) const {
  // The drawn kind is also the index into rewards, so both must keep the same order.
  enum Kind { Pearls, Exp, Gold, SpeedStones, Harpoons };
  const struct {
    int low, high;
    const char* name;
  } rewards[] = {{pearlsMin, pearlsMax, "Pearls."},
                 {expMin, expMax, ""},
                 {goldMin, goldMax, "Gold."},
                 {speedStoneMin, speedStoneMax, "Speed Stone."},
                 {steelHarpoonMin, steelHarpoonMax, "Steel Harpoon."}};
  Random& random = GetWorld().random;
  const int kind = random.Int(0, std::size(rewards));
  const auto& reward = rewards[kind];
  const int count = random.IntIncluding(reward.low, reward.high);

  if (kind == SpeedStones) ship.Get<PlayerInventory>()->AddAmmo("speed_stone", count);
  if (kind == Harpoons) ship.Get<PlayerInventory>()->AddHarpoon("harpoon_steel", count);
  // Depends on the order of Kind: items from SpeedStones on go into the inventory and mark the
  // ship dirty, while the first three are added through the database.
  if (kind >= SpeedStones)
    MarkDirty(ship.GetObject());
  else if (auto* database = GetWorld().FindFirst<DatabaseManager>())
    database->AddPlayerRewardAsync(ShipIdentity::PlayerIdOf(ship), kind == Gold ? count : 0,
                                   kind == Pearls ? count : 0, kind == Exp ? count : 0);

  const std::string number = AsWritten(std::to_string(count));
  return kind == Exp ? number + " EXP received"
                     : Concat("You've received ", number, "x ", reward.name);
}

void GlitterEntity::Reappear() {
  // isActive is set last, so that nobody can collect the piece at its old place. Interest
  // management hears of the move before RpcTeleport, which goes to observers.
  MoveTo(FindPlace(mapId));
  MatchDistanceInterestManagement::NotifyIdentityMoved(*Identity());
  RpcTeleport(GetObject().Position());
  isActive = true;
}
