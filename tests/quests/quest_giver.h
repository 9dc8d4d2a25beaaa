#pragma once
#include "quests/quest_island_icon.h"
#include "world/map_zone_manager.h"
#include "world/sea_test.h"

inline Vec2 PlaceOfGiver(const std::string& mapId) {
  for (auto* giver : World::Current().FindAll<QuestIslandIcon>())
    if (giver->mapId == mapId) return giver->GetObject().Position().XY();
  ADD_FAILURE() << "no quest giver on " << mapId;
  return {};
}

// On the server, puts a ship this far south of the map's quest giver.
inline void SendToGiver(Object& ship, const std::string& mapId, float distance = 3) {
  const Vec2 giver = PlaceOfGiver(mapId);
  ship.Get<MapZoneManager>()->ServerSetMap(mapId, giver.x, giver.y);
  ship.SetPosition(Vec3(giver + Vec2(0, -distance)));
}
