/*
 * Keeps a frame of four lines on the minimap around what the main camera shows. OnCreate builds
 * the lines once as children of viewportBox, and after that OnLateUpdate only sizes and moves the
 * box. It does nothing until UpdateSeaBounds has given it a sea and a camera is found.
 */
#include "client/view/minimap_viewport_from_main_camera.h"

#include <algorithm>

#include "client/view/minimap_icons_no_prefab.h"
#include "engine/draw/camera.h"
#include "engine/fields.h"
#include "engine/ui/graphic.h"
#include "engine/world.h"

static const Registered<MinimapViewportFromMainCamera> registered;

void MinimapViewportFromMainCamera::Fields(FieldVisitor& field) {
  field("iconsRoot", iconsRoot);
  field("viewportBox", viewportBox);
  field("mainCamera", mainCamera);
  field("minSizePx", minSizePx);
  field("borderThickness", borderThickness);
  field("borderColor", borderColor);
}

void MinimapViewportFromMainCamera::OnCreate() {
  if (GetWorld().headless || !iconsRoot || !viewportBox) return SetEnabled(false);
  const struct {
    const char* name;
    Vec2 from, to;  // along which side
  } sides[] = {{"BorderTop", {0, 1}, {1, 1}},
               {"BorderBottom", {0, 0}, {1, 0}},
               {"BorderLeft", {0, 0}, {0, 1}},
               {"BorderRight", {1, 0}, {1, 1}}};
  for (const auto& [name, from, to] : sides) {
    Object& object = GetWorld().Create(name, &viewportBox->GetObject());
    auto& line = object.Add<RectTransform>();
    line.SetAnchors(from, to);
    line.SetPivot((from + to) / 2);
    // The anchors stretch each line along its side, so only the thickness across it is set here,
    // and the lines follow when viewportBox changes its size.
    line.SetSizeDelta(from.x == to.x ? Vec2{borderThickness, 0} : Vec2{0, borderThickness});
    auto& picture = object.Add<Image>();
    picture.color = borderColor;
    picture.pointerTarget = false;
  }
}

void MinimapViewportFromMainCamera::OnLateUpdate() {
  if (!mainCamera) mainCamera = Camera::Main();
  if (!mainCamera || !seaBounds) return;
  const Bounds sea = seaBounds->WorldBounds();
  const Rect view = mainCamera->View();
  const Vec2 map = iconsRoot->Size();
  const Vec2 center = WorldToMinimap(view.Center(), sea, map);
  // Never too small to be seen, never beyond the minimap.
  auto sizeAlong = [&](float part, float whole, float room) {
    // On a minimap 150 wide with a sea of 200, a view of 20 gives 15, while a view of 4 gives 3
    // and is raised to minSizePx. The limit to the room comes last, so play below can't turn
    // negative, which std::clamp would not allow.
    return whole > 0 ? std::min(std::max(part / whole * room, minSizePx), room) : room;
  };
  const Vec2 size{sizeAlong(view.width, 2 * sea.halfSize.x, map.x),
                  sizeAlong(view.height, 2 * sea.halfSize.y, map.y)};
  // The box's middle may move by half the room left over: 150 less 15 leaves 67.5 to either side.
  const Vec2 play = (map - size) / 2;
  viewportBox->SetSizeDelta(size);
  viewportBox->SetAnchoredPosition(
      {std::clamp(center.x, -play.x, play.x), std::clamp(center.y, -play.y, play.y)});
}
