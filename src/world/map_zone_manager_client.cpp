/*
 * Shows the player the map that the own ship is on and hides what belongs to others. A new map id
 * comes by the synced field or by the server's teleport call, and both end in ShowMap. For the
 * local ship that sets localMapId and goes through residents, effects, scenery and views; for any
 * other ship it only settles whether that ship is visible. In the other direction, TryJump sends
 * the server the edge that ReachedEdge finds.
 */
#include "client/hud/reward_notification_ui.h"
#include "client/view/client_map_player_visibility_gate.h"
#include "client/view/ship_visual_anim8_dir.h"
#include "combat/npc_click_attack.h"
#include "combat/ship_repair_system.h"
#include "combat/speed_boost_ability.h"
#include "engine/colliders.h"
#include "engine/text.h"
#include "engine/world.h"
#include "world/jump_prompt.h"
#include "world/map_notice.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"
#include "world/tropical_client_ui.h"

static constexpr float teleportGrace = 0.05f;
static const PerWorld<std::string> localMapId;

const std::string& MapZoneManager::LocalPlayerMapId() { return *localMapId; }

bool MapZoneManager::ShouldShowObjectForLocalMap(const std::string& objectMapId) {
  return localMapId->empty() || objectMapId.empty() || EqualsIgnoreCase(objectMapId, *localMapId);
}

void MapZoneManager::OnClientStart() {
  if (IsLocalPlayer() && !GetWorld().headless) {
    GetObject().GetOrAdd<MapNotice>();
    GetObject().GetOrAdd<JumpPrompt>();
    GetObject().GetOrAdd<TropicalClientUI>();
  }
  // Comes after the components are added, so that MapNotice is there to announce the first map.
  ShowMap();
}

void MapZoneManager::OnMapIdChanged(const std::string&, const std::string&) {
  Get<ShipRouteMove>()->ForceStopAllMovement();
  ShowMap();
}

void MapZoneManager::OnTeleported(std::string newMapId, Vec3 newPos, uint32_t serverTeleportEpoch) {
  currentMapId = newMapId;  // this call overtakes the field
  auto& ship = *Get<ShipRouteMove>();
  ship.ClientApplyTeleportEpoch(serverTeleportEpoch);
  ship.ForceTeleportSnap(newPos, teleportGrace);
  ShowMap();

  if (auto* attack = Get<NpcClickAttack>()) attack->ClearAllTargets();
  if (auto* boost = Get<SpeedBoostAbility>()) boost->ClearAllTrailParticles();
  if (auto* repair = Get<ShipRepairSystem>()) repair->SuppressEffectsAfterTeleport();
}

void MapZoneManager::ShowMap() {
  SwitchBounds();
  if (auto* sprite = GetObject().GetBelow<ShipVisualAnim8Dir_FromDelta>())
    sprite->ResetTrackedPosition();
  if (!IsLocalPlayer()) return ClientSetVisibleForMap(ShouldShowObjectForLocalMap(currentMapId));

  // localMapId has to be set before the residents are visited, because ShouldShowObjectForLocalMap
  // compares their maps with it.
  World& world = GetWorld();
  *localMapId = currentMapId;
  world.ForEach<MapResident>(
      [](MapResident& resident) {
        resident.ClientSetVisibleForMap(ShouldShowObjectForLocalMap(resident.HomeMapId()));
      },
      true);
  // TransientEffect is no component itself, so the cast goes across to the object's component. It
  // throws if a class derives from TransientEffect alone.
  world.ForEach<TransientEffect>([&](TransientEffect& effect) {
    world.Destroy(&dynamic_cast<Component&>(effect).GetObject());
  });
  // Only roots named after a zone are switched; other roots stay as they are.
  for (Object* root : std::vector(world.Roots()))  // waking up, scenery may add roots
    if (FindZone(root->name)) root->SetActive(root->name == currentMapId.Get());
  // Without a box for this map the views aren't told anything and keep their last sea.
  if (BoxCollider* sea = GetMapBounds(currentMapId))
    world.ForEach<MapView>([&](MapView& view) { view.UpdateSeaBounds(*sea); }, true);
  if (auto* notice = Get<MapNotice>()) notice->Announce(*this);
}

void MapZoneManager::ClientSetVisibleForMap(bool visible) {
  if (IsLocalPlayer() || GetWorld().headless) return;
  // The gate is added when a ship is first hidden. A ship that was visible all along needs none.
  if (!visible || Get<ClientMapPlayerVisibilityGate>())
    GetObject().GetOrAdd<ClientMapPlayerVisibilityGate>().SetHiddenByMap(!visible);
}

const MapEdge* MapZoneManager::ReachedEdge() const {
  const ZoneDef* here = FindZone(currentMapId);
  const BoxCollider* sea = GetMapBounds(currentMapId);
  if (!here || !sea) return nullptr;
  const Bounds bounds = sea->WorldBounds();
  // In a corner two edges can be reached at once; the first in mapEdges that has a neighbour wins.
  for (const MapEdge& edge : mapEdges)
    if (!(here->*edge.neighbour).empty() &&
        edge.IsReached(bounds, GetObject().Position().XY(), borderThreshold))
      return &edge;
  return nullptr;
}

void MapZoneManager::TryJump() {
  // FindZone can't return null here, since ReachedEdge gives an edge only if the current zone is
  // known.
  if (const MapEdge* edge = ReachedEdge())
    CmdRequestJump(FindZone(currentMapId)->*edge->neighbour, edge->spawnSide);
}

// Can arrive in ordinary play, because the key in JumpPrompt sends a request even while the lock
// runs.
void MapZoneManager::OnJumpBlockedByDamage(std::string targetMap, int remainingSeconds) {
  RewardNotificationUI::EnsureExists();
  auto* lines = RewardNotificationUI::Instance();
  if (!lines) return;
  lines->ShowLine(Concat("You cannot jump to ",
                         targetMap.empty() ? "this PvE map" : "PvE map " + targetMap, " yet."));
  lines->ShowLine(Concat("You were recently damaged by a player. Wait ", remainingSeconds, "s."));
}
