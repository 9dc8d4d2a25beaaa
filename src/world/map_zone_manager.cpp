/*
 * Holds the rules about maps that server and client share: what an id means, which zone and which
 * box belong to it, and how the ship's own map relates to others. Zones come from the `zones`
 * list, while boxes are searched by object name and remembered per world. SwitchBounds hands the
 * current map's box to the ship's movement.
 */
#include "world/map_zone_manager.h"

#include <algorithm>
#include <unordered_map>

#include "engine/colliders.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/world.h"
#include "quests/quest_manager.h"
#include "world/ship_route_move.h"

static const Registered<MapZoneManager> registered;

void MapZoneManager::Fields(FieldVisitor& field) {
  field("currentMapId", currentMapId);
  field("deathZoneId", deathZoneId);
  field("zones", zones);
  field("borderThreshold", borderThreshold);
  field("serverBorderCheckMinTolerance", serverBorderCheckMinTolerance);
  field("spawnInset", spawnInset);
  field("jumpRequestCooldown", jumpRequestCooldown);
}

bool MapZoneManager::IsPveMapId(const std::string& mapId) {
  return mapId == "1-1" || mapId == "1-2";
}

Guid MapZoneManager::MapIdToGuid(const std::string& mapId) {
  // Equal ids give equal groups, and an empty id shares the group of 1-1.
  return {Md5(Concat("map_", mapId.empty() ? "1-1" : mapId))};
}

int MapZoneManager::GetRequiredLevelForMap(const std::string& mapId) {
  const size_t hyphen = mapId.find('-');
  if (hyphen == mapId.npos) return 1;
  // The number before the hyphen is the level, so "3-2" needs level 3. An id without a hyphen, or
  // without a number before it, needs level 1.
  return ParseNumber<int>(mapId.substr(0, hyphen)).value_or(1);
}

BoxCollider* MapZoneManager::GetMapBounds(const std::string& zoneId) {
  static const PerWorld<std::unordered_map<std::string, Ref<BoxCollider>>> known;
  if (zoneId.empty()) return nullptr;
  // An entry stays even when no box is found, so the warning comes once per zone. The search is
  // repeated on each call until a box turns up, and again if the remembered one is gone.
  const auto [found, isNew] = known->try_emplace(zoneId);
  auto& bounds = found->second;
  if (bounds) return bounds.Get();
  World::Current().ForEach<BoxCollider>(
      [&](BoxCollider& box) {
        const std::string& name = box.GetObject().name;
        if (!bounds && name.find(zoneId) != name.npos &&
            (ContainsIgnoreCase(name, "sea") || ContainsIgnoreCase(name, "bounds")))
          bounds = box;
      },
      true);
  if (!bounds && isNew)
    LogWarning("MAP BOUNDS NOT FOUND for zone: ", zoneId,
               " (kerko objekt me emer si 'SeaBounds 1-1')");
  return bounds.Get();
}

const ZoneDef* MapZoneManager::FindZone(const std::string& zoneId) const {
  auto found = std::find_if(zones.begin(), zones.end(),
                            [&](const ZoneDef& zone) { return zone.zoneId == zoneId; });
  // The result points into `zones` and is valid only while that list stays unchanged.
  return zoneId.empty() || found == zones.end() ? nullptr : &*found;
}

bool MapZoneManager::IsSameOrNeighborMap(const std::string& sourceMapId) const {
  if (sourceMapId.empty() || currentMapId->empty()) return false;
  if (EqualsIgnoreCase(sourceMapId, currentMapId.Get())) return true;
  const ZoneDef* source = FindZone(sourceMapId);
  // Neighbours are read from the source's zone, so a link entered only in the current map's zone
  // doesn't count.
  return source && std::any_of(mapEdges.begin(), mapEdges.end(), [&](const MapEdge& edge) {
           return EqualsIgnoreCase(source->*edge.neighbour, currentMapId.Get());
         });
}

bool MapZoneManager::IsInDeathZone() const {
  return EqualsIgnoreCase(currentMapId.Get(), deathZoneId.empty() ? "Revor" : deathZoneId);
}

int MapZoneManager::PlayerLevel() const {
  const auto* quests = Get<QuestManager>();
  return quests ? quests->playerLevel : 1;
}

void MapZoneManager::SwitchBounds() const {
  // On a map without a box the movement keeps the bounds it had.
  if (BoxCollider* sea = GetMapBounds(currentMapId)) Get<ShipRouteMove>()->SetSeaBounds(sea);
}
