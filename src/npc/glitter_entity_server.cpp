#include <algorithm>

#include "engine/colliders.h"
#include "engine/fields.h"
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
  const float reach = std::max(std::min(pickupRadius, stopPickupRadius), 0.05f);
  return (GetObject().Position() - ship).XY().SquaredLength() <= reach * reach;
}

void GlitterEntity::ServerTickGlitter(float seconds) {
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
  if (isActive && requests[player.id].TryBegin(requestPause)) TryPickupForConnection(player);
}

bool GlitterEntity::TryPickupForConnection(Connection& player) {
  NetIdentity* ship = player.Player();
  if (!ServerOnly() || !isActive || !ship || !HasItsStoredState(ship->GetObject()) ||
      ship->Get<MapZoneManager>()->currentMapId != mapId ||
      !IsWithinReach(ship->GetObject().Position()) || ship->Get<ShipRouteMove>()->netMoving)
    return false;
  TargetShowReward.To(player, GiveRandomReward(*ship));
  ship->Get<QuestManager>()->OnGlitterCollected();
  isActive = false;
  respawnTimer = respawnTime;
  requests.clear();
  return true;
}

std::string GlitterEntity::GiveRandomReward(NetIdentity& ship) const {
  Random& random = GetWorld().random;
  auto* database = GetWorld().FindFirst<DatabaseManager>();
  const auto pay = [&](int gold, int pearls, int exp) {
    if (database) database->AddPlayerRewardAsync(ShipIdentity::PlayerIdOf(ship), gold, pearls, exp);
  };
  auto& bag = *ship.Get<PlayerInventory>();
  const auto stow = [&](void (PlayerInventory::*add)(const std::string&, int), const char* item,
                        int count) {
    (bag.*add)(item, count);
    if (database) database->MarkDirty(ship.GetObject());
  };
  int count;
  switch (random.Int(0, 5)) {
    case 0:
      pay(0, count = random.IntIncluding(pearlsMin, pearlsMax), 0);
      return Concat("You've received ", count, "x Pearls.");
    case 1:
      pay(0, 0, count = random.IntIncluding(expMin, expMax));
      return Concat(count, " EXP received");
    case 2:
      pay(count = random.IntIncluding(goldMin, goldMax), 0, 0);
      return Concat("You've received ", count, "x Gold.");
    case 3:
      count = random.IntIncluding(speedStoneMin, speedStoneMax);
      stow(&PlayerInventory::AddAmmo, "speed_stone", count);
      return Concat("You've received ", count, "x Speed Stone.");
    default:
      count = random.IntIncluding(steelHarpoonMin, steelHarpoonMax);
      stow(&PlayerInventory::AddHarpoon, "harpoon_steel", count);
      return Concat("You've received ", count, "x Steel Harpoon.");
  }
}

void GlitterEntity::Reappear() {
  MoveTo(FindPlace(mapId));
  MatchDistanceInterestManagement::NotifyIdentityMoved(*Identity());
  RpcTeleport(GetObject().Position());
  isActive = true;
}
