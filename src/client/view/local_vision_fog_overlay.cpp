/*
 * Draws a cloud mesh over the camera's view and leaves an oval around the ship clear. OnCreate
 * makes the mesh object, OnStart finds the ship's picture, and OnLateUpdate follows the player's
 * setting and has Spread rebuild the mesh. Spread lays a grid of corners that drifts with the
 * texture and gives each corner an opacity by its distance from the oval. Because the mesh is
 * rebuilt each time it is shown, nothing carries over between frames but the world's time.
 */
#include "client/view/local_vision_fog_overlay.h"

#include <algorithm>
#include <cmath>

#include "client/shell/game_keybinds.h"
#include "client/view/ship_visual_anim8_dir.h"
#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "net/network.h"
#include "visibility/match_distance_interest_management.h"

static const Registered<LocalVisionFogOverlay> registered;

static constexpr Color cloudColor{0.74f, 0.86f, 0.9f, 0.55f};
static constexpr float softEdge = 4.2f;     // world units from clear to full clouds
static constexpr Vec2 drift{0.19f, 0.12f};  // world units a second
static constexpr int patchesPerPicture = 8;
static constexpr float patch = 1.5f;  // world units; the clouds grow denser from corner to corner

void LocalVisionFogOverlay::ApplyEnabledToAll(bool enabled) {
  World::Current().ForEach<LocalVisionFogOverlay>(
      [&](LocalVisionFogOverlay& fog) { fog.SetFogVisible(enabled); }, true);
}

void LocalVisionFogOverlay::SetFogVisible(bool visible) {
  // There are no clouds in a headless world, where OnCreate stops early.
  if (clouds) clouds->SetEnabled(visible);
}

void LocalVisionFogOverlay::OnCreate() {
  if (GetWorld().headless) return SetEnabled(false);
  clouds = GetWorld().Create("LocalVisionFogOverlay", &GetObject()).Add<MeshRenderer>();
  clouds->SetOrder(250);
  if (const Sprite noise = Sprites::Load("World/fognoise")) clouds->SetTexture(noise->texture);
  SetFogVisible(GameKeybinds::Get().FogEffectEnabled);
}

void LocalVisionFogOverlay::OnStart() {
  const auto* visual = GetObject().GetBelow<ShipVisualAnim8Dir_FromDelta>();
  // Without a visual below the ship, the ship itself serves as the picture.
  picture = visual ? visual->GetObject() : GetObject();
}

Vec2 LocalVisionFogOverlay::ClearRadius() const {
  float range = 11, beyond = 0;
  if (const auto* interest = GetWorld().FindFirst<MatchDistanceInterestManagement>()) {
    range = float(interest->visRange);
    beyond = float(std::max(interest->preloadRangeExtra, 0));
  }
  // The player's own range replaces the general one, but the preload extra is still added to it.
  if (const auto* player = LocalPlayer(); player && player->visionRange > 0)
    range = float(player->visionRange);
  // A range of 11 with nothing extra gives 12.1 across and about 8.7 up. The minimum of 1 also
  // keeps Spread from dividing by zero.
  const float radius = std::max((range + beyond) * 1.1f, 1.f);
  return {radius, radius * 0.72f};
}

Vec2 LocalVisionFogOverlay::ClearCenter() const {
  const Vec2 ship = GetObject().Position().XY();
  // Lies 35% of the way from the ship's position to its picture.
  return picture ? Lerp(ship, picture->Position().XY(), 0.35f) : ship;
}

void LocalVisionFogOverlay::OnLateUpdate() {
  const bool isOn = GameKeybinds::Get().FogEffectEnabled;
  // Runs each frame, so the setting overrides any earlier call of SetFogVisible.
  SetFogVisible(isOn);
  const Camera* camera = Camera::Main();
  if (isOn && camera) Spread(*camera);
}

// Covers the view with patches that drift with the cloud picture, so that each shows a part of it
// without a seam.
void LocalVisionFogOverlay::Spread(const Camera& camera) {
  const Rect view = camera.View();
  const Vec2 center = ClearCenter(), radius = ClearRadius();
  const auto time = GetWorld().time;
  // The drift starts over after 1.5 * 8 = 12 units, one picture's width. The jump can't be seen:
  // left then changes by 8 patches, which shifts the texture by exactly one whole repeat.
  const Vec2 start{float(std::fmod(time * drift.x, patch * patchesPerPicture)),
                   float(std::fmod(time * drift.y, patch * patchesPerPicture))};
  // Rounding down puts the first corner on the view's edge or less than one patch outside it.
  const int left = int(std::floor((view.x - start.x) / patch));
  const int bottom = int(std::floor((view.y - start.y) / patch));
  // One more for the patch that starts outside the view, and one because a row has one more corner
  // than patches. A view 20 wide gets 14 + 2 = 16 corners, so 15 patches or 22.5 units, of which
  // at least 21 lie beyond the left edge.
  const int columns = int(std::ceil(view.width / patch)) + 2;
  const int rows = int(std::ceil(view.height / patch)) + 2;

  const Vec2 middle = view.Center();
  // The corners are stored relative to this point, so both must use the same middle.
  clouds->GetObject().SetPosition(Vec3(middle));
  auto& corners = clouds->corners;
  auto& triangles = clouds->triangles;
  corners.clear();
  triangles.clear();
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const Vec2 at{start.x + float(left + column) * patch, start.y + float(bottom + row) * patch};
      const Vec2 fromShip{(at.x - center.x) / radius.x, (at.y - center.y) / radius.y};
      // From the oval's edge outwards, measured along the way from the ship.
      const float way = fromShip.Length();
      // A way of 1 lies on the oval, and 1 - 1 / way is the share of the distance beyond it. With
      // a radius of 12.1, a corner 14.2 to the right lies 2.1 outside, which is 0.5 of the soft
      // edge.
      const float beyond = way > 1 ? Distance(at, center) * (1 - 1 / way) / softEdge : 0;
      const float density = std::min(beyond, 1.f);
      Color color = cloudColor;
      // Eases in and out, so the edge shows no hard line: 0 stays 0, 0.5 stays 0.5 and 1 stays 1.
      color.a *= density * density * (3 - 2 * density);
      corners.push_back(
          {at - middle,
           color,
           {float(left + column) / patchesPerPicture, float(bottom + row) / patchesPerPicture}});
      // The first row and column only supply corners. Each later corner closes the patch to its
      // lower left, whose other corners are already in the list.
      if (row == 0 || column == 0) continue;
      const int corner = int(corners.size()) - 1, below = corner - columns;
      // A patch with four fully clear corners adds no triangles, but its corners stay in the list,
      // since the indices count on full rows.
      if (corners[corner].color.a | corners[corner - 1].color.a | corners[below].color.a |
          corners[below - 1].color.a)
        triangles.insert(triangles.end(),
                         {below - 1, below, corner, below - 1, corner, corner - 1});
    }
  }
}
