/*
 * Keeps a dot on the minimap for the own ship and for each known player, computer ship, piece of
 * flotsam and quest giver. RefreshAll collects the things now and then and adds missing dots;
 * OnUpdate moves and shows or hides the dots each frame while there is an own ship. Things and
 * dots are paired by index only, so a dot may stand for something else after a refresh.
 * UpdateSeaBounds has to supply the sea before positions mean anything, and it also sets the map's
 * name and background.
 */
#include "client/view/minimap_icons_no_prefab.h"

#include <algorithm>

#include "client/shell/localization_manager.h"
#include "client/view/coordinate_hud_overlay.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "engine/ui/graphic.h"
#include "engine/ui/text.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "npc/glitter_entity.h"
#include "npc/npc_ship.h"
#include "quests/quest_island_icon.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

static const Registered<MinimapIcons_NoPrefab> registered;

Vec2 WorldToMinimap(Vec2 place, const Bounds& sea, Vec2 minimapSize) {
  auto along = [](float at, float low, float length, float size) {
    // In a sea from -50 to 50, a place at 25 has the fraction 0.75, which is 50 right of the
    // middle on a minimap 200 wide. Places outside stick to the border, and a sea without length
    // gives the low edge.
    const float fraction = length > 0 ? std::clamp((at - low) / length, 0.f, 1.f) : 0;
    return (fraction - 0.5f) * size;
  };
  return {along(place.x, sea.Min().x, 2 * sea.halfSize.x, minimapSize.x),
          along(place.y, sea.Min().y, 2 * sea.halfSize.y, minimapSize.y)};
}

void MinimapIcons_NoPrefab::Fields(FieldVisitor& field) {
  field("iconsRoot", iconsRoot);
  field("playerDot", playerDot);
  field("minimapBackgroundRaw", minimapBackgroundRaw);
  field("hartaTxt", hartaTxt);
  field("cordTxt", cordTxt);
  field("playerSize", playerSize);
  field("otherPlayerSize", players.size);
  field("npcSize", npcs.size);
  field("glitterSize", glitters.size);
  field("questPirateSize", quests.size);
  field("playerColor", playerColor);
  field("otherPlayerColor", players.color);
  field("npcColor", npcs.color);
  field("glitterColor", glitters.color);
  field("questPirateColor", quests.color);
  field("npcVisibleRadius", npcVisibleRadius);
  field("glitterVisibleRadius", glitterVisibleRadius);
  field("refreshEvery", refreshEvery);
}

void MinimapIcons_NoPrefab::OnCreate() {
  if (GetWorld().headless || !iconsRoot || !playerDot) return SetEnabled(false);
  // A label set in the fields goes before one found by name.
  if (!cordTxt)
    if (Object* label = GetObject().FindBelow("cordtxt")) cordTxt = label->Get<Text>();
  playerDot->SetSizeDelta({playerSize, playerSize});
  if (auto* picture = playerDot->Get<Image>()) picture->color = playerColor;
}

void MinimapIcons_NoPrefab::UpdateSeaBounds(BoxCollider& sea) {
  seaBounds = sea;
  const auto* overlay = GetWorld().FindFirst<CoordinateHUD_Overlay>(true);
  // Takes the overlay's cell size, so that both divide the sea into the same squares.
  squares = SeaSquares(sea.WorldBounds(), overlay ? overlay->cellSize : 1);
  const std::string& mapId = MapZoneManager::LocalPlayerMapId();
  const std::string name = mapId == "TropicalMap" ? "Tropical Map" : mapId;
  if (hartaTxt) LocalizationManager::Show(*hartaTxt, name);
  if (const Object* map = sea.GetObject().Parent()) ShowSeaPicture(*map);
  // Makes the next update collect things at once instead of waiting for the interval.
  nextRefresh = 0;
}

// The map's water is its largest picture, unless another one is named as such.
void MinimapIcons_NoPrefab::ShowSeaPicture(const Object& map) const {
  const SpriteRenderer* water = nullptr;
  float best = 0;
  for (const auto* candidate : map.GetAllBelow<SpriteRenderer>(true)) {
    if (!candidate->GetSprite() || !candidate->GetSprite()->texture) continue;
    const Vec3 half = candidate->WorldBounds().halfSize;
    float score = half.x * half.y;
    // Each matching word adds a million, so a name normally outweighs size. Among pictures with
    // equally many matches the largest wins.
    for (const char* word : {"sea", "water", "ocean"})
      if (ContainsIgnoreCase(candidate->GetObject().name, word)) score += 1e6f;
    // Pictures without area never pass, and on a tie the first one stays.
    if (score <= best) continue;
    best = score;
    water = candidate;
  }
  if (!water || !minimapBackgroundRaw) return;
  minimapBackgroundRaw->texture = water->GetSprite()->texture;
  minimapBackgroundRaw->part = water->GetSprite()->TextureBox();
  minimapBackgroundRaw->color = water->Tint();
}

void MinimapIcons_NoPrefab::OnUpdate() {
  if (GetWorld().time >= nextRefresh) RefreshAll();
  const NetIdentity* own = LocalPlayer();
  // Without an own ship there is no place to measure from, so the dots stay as they were.
  if (!own) {
    if (cordTxt) cordTxt->SetText("");
    return;
  }
  const Object& ship = own->GetObject();
  const Vec3 place = ship.Position();
  Move(*playerDot, ship);
  if (cordTxt) cordTxt->SetText(seaBounds ? squares.NameOf(place.XY()) : "?/?");

  auto isWithin = [&](float radius, const Object& thing) {
    return (thing.Position() - place).Length() <= radius;
  };
  Place(players, [](const Object&) { return true; });
  Place(npcs, [&](const Object& thing) {
    const auto* npc = thing.Get<NpcShip>();
    // This boss is shown at any distance, whatever the radius.
    return isWithin(npcVisibleRadius, thing) ||
           (npc && npc->isAdmiralBoss && npc->mapId == "TropicalMap");
  });
  Place(glitters, [&](const Object& thing) { return isWithin(glitterVisibleRadius, thing); });
  Place(quests, [&](const Object& thing) {
    const Bounds sea = seaBounds ? seaBounds->WorldBounds() : Bounds();
    // Takes the sea's own depth, so that only the place on the map decides.
    return thing.IsActive() && sea.Contains(Vec3(thing.Position().XY(), sea.center.z));
  });
}

void MinimapIcons_NoPrefab::RefreshAll() {
  nextRefresh = GetWorld().time + refreshEvery;
  // Only the lists of things are emptied; the dots stay and are used again.
  for (Dots* kind : {&players, &npcs, &glitters, &quests}) kind->things.clear();

  auto isVisible = [](const Object& object) {
    const auto* picture = object.GetBelow<SpriteRenderer>(true);
    return !picture || picture->IsEnabled();
  };
  NetClient::Current().objects.ForEach([&](NetIdentity& identity) {
    Object& object = identity.GetObject();
    // Computer ships are sorted out first, so one that also has a ShipRouteMove isn't counted as a
    // player.
    if (const auto* npc = object.Get<NpcShip>()) {
      if (!npc->isDead && npc->hp > 0 && isVisible(object)) npcs.things.push_back(object);
    } else if (object.Get<GlitterEntity>()) {
      if (isVisible(object)) glitters.things.push_back(object);
    } else if (object.Get<ShipRouteMove>() && !identity.IsLocalPlayer()) {
      players.things.push_back(object);
    }
  });
  GetWorld().ForEach<QuestIslandIcon>(
      [&](QuestIslandIcon& icon) { quests.things.push_back(icon.GetObject()); });
  for (Dots* kind : {&players, &npcs, &glitters, &quests}) AddMissingDots(*kind);
  // Dots that were just added come after this one among the siblings, so it has to go last again.
  playerDot->GetObject().SetSiblingIndex(SIZE_MAX);  // above the others
}

// They look like the own ship's dot, in a size and colour of their own.
void MinimapIcons_NoPrefab::AddMissingDots(Dots& kind) const {
  // The number of dots only grows, up to the most things seen at once; Place hides the surplus.
  while (kind.dots.size() < kind.things.size()) {
    Object& object = GetWorld().Create(kind.name, &iconsRoot->GetObject());
    auto& dot = object.Add<RectTransform>();
    // Size and colour are set only here, so a later change reaches new dots alone.
    dot.SetSizeDelta({kind.size, kind.size});
    auto& picture = object.Add<Image>();
    if (const auto* own = playerDot->Get<Image>()) picture.sprite = own->sprite;
    picture.color = kind.color;
    // Otherwise a dot could catch presses meant for the minimap below it.
    picture.pointerTarget = false;
    kind.dots.push_back(dot);
  }
}

void MinimapIcons_NoPrefab::Place(Dots& kind, auto&& isShown) const {
  for (size_t i = 0; i < kind.dots.size(); ++i) {
    // Covers surplus dots as well as things that have gone since the last refresh.
    const Object* thing = i < kind.things.size() ? kind.things[i].Get() : nullptr;
    const bool shown = thing && isShown(*thing);
    kind.dots[i]->GetObject().SetActive(shown);
    if (shown) Move(*kind.dots[i], *thing);
  }
}

void MinimapIcons_NoPrefab::Move(RectTransform& dot, const Object& thing) const {
  // Without a sea there is no scale, and the dot stays where it is.
  if (seaBounds)
    dot.SetAnchoredPosition(
        WorldToMinimap(thing.Position().XY(), seaBounds->WorldBounds(), iconsRoot->Size()));
}
