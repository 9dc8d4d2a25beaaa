/*
 * Turns pointer and key input into move orders for the local player's ship. Each frame OnUpdate
 * reads a click, TargetOf decides whether it means a place to sail to, and that place goes into a
 * single waiting slot. Send empties the slot into ShipRouteMove once the send rate allows. Three
 * limits work in a row: the click cooldown drops input, the send rate delays it, and the duplicate
 * check drops a repeat of the same cell.
 */
#include "client/view/local_ship_click_input.h"

#include <algorithm>
#include <array>

#include "client/shell/game_keybinds.h"
#include "client/shell/login_manager.h"
#include "client/shell/player_death_ui_manager.h"
#include "client/view/camera_wasd_return_to_ship.h"
#include "client/view/mobile_input.h"
#include "client/view/world_input.h"
#include "combat/player_health.h"
#include "combat/ship_repair_indicator.h"
#include "engine/colliders.h"
#include "engine/draw/camera.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "npc/glitter_entity.h"
#include "quests/quest_island_icon.h"
#include "social/chat_ui.h"
#include "world/edge_spawn_safety.h"
#include "world/map_zone_manager.h"
#include "world/ship_route_move.h"

static const Registered<LocalShipClickInput> registered;

void LocalShipClickInput::Fields(FieldVisitor& field) {
  field("npcMask", npcMask);
  field("sendRateHz", sendRateHz);
  field("duplicateTargetCooldown", duplicateTargetCooldown);
  field("clickCooldown", clickCooldown);
  field("movingTurnCooldownMultiplier", movingTurnCooldownMultiplier);
  field("allowHoldToMove", allowHoldToMove);
  field("npcClickRadius", npcClickRadius);
}

void LocalShipClickInput::OnStart() {
  if (!IsLocalPlayer() || GetWorld().headless) SetEnabled(false);
  grid = GetWorld().FindFirst<Grid>();
}

void LocalShipClickInput::OnLocalPlayerStart() {
  if (auto* login = GetWorld().FindFirst<LoginManager>()) login->HideLoginUI();
}

void LocalShipClickInput::ResetLocalSendStateAfterResync() {
  // A target still waiting belongs to the state before the resync and is dropped; the lines below
  // lift the time limits and the duplicate check.
  waiting.reset();
  lastSent.reset();
  nextSend = 0;
  lastClick = -INFINITY;
}

void LocalShipClickInput::OnUpdate() {
  if (!IsClientReady()) return;
  // Dropping the waiting target keeps an order from before the block from going out once the ship
  // may move again.
  if (IsMovementBlocked()) return waiting.reset();
  if (!camera) camera = Camera::Main();
  if (!camera) return;

  if (const Click click = ReadClick()) {
    const auto target = TargetOf(click);
    // A click that means something else leaves an earlier waiting target in place; it goes out in
    // a later frame.
    if (!target) return;
    if (auto* login = GetWorld().FindFirst<LoginManager>()) login->CancelLogout();
    waiting = target;
  }
  const double now = GetWorld().time;
  if (!waiting || now < nextSend) return;
  // At 20 Hz the next order can leave 0.05 seconds from now. A rate of 0 or less means no limit.
  nextSend = now + (sendRateHz > 0 ? 1 / sendRateHz : 0);
  // The slot is emptied as it is read, so each target is sent at most once.
  Send(*std::exchange(waiting, {}));
}

bool LocalShipClickInput::IsMovementBlocked() const {
  const auto* health = Get<PlayerHealth>();
  const auto* map = Get<MapZoneManager>();
  return PlayerDeathUIManager::IsDead() || (health && health->isDead) ||
         (map && map->IsInDeathZone());
}

auto LocalShipClickInput::ReadClick() const -> Click {
  const Input& input = Input::Get();
  const bool hasMouse = !MobileInput::HasTouch();
  Click click;
  click.isPrimary = MobileInput::PointerDown(0);
  click.isRight = hasMouse && input.WentDown(Key::Mouse1);
  click.isHeld =
      allowHoldToMove && (MobileInput::PointerHeld(0) || (hasMouse && input.IsHeld(Key::Mouse1)));
  click.isForced = click.isRight || WorldInput::WentDown(GameKeybinds::Get().ForceMove);
  // Control alone is no click: it only forces one that is already there. Without the test, holding
  // the key would order a move again and again.
  if (click) click.isForced |= input.IsHeld(Key::LeftControl) || input.IsHeld(Key::RightControl);
  return click;
}

std::optional<Vec2> LocalShipClickInput::TargetOf(const Click& click) {
  const double now = GetWorld().time;
  // While the ship moves the cooldown is shorter, so that turns respond sooner: by default 0.1 *
  // 0.45 = 0.045 seconds.
  const float turnFactor =
      Get<ShipRouteMove>()->IsMovingForVisual() ? movingTurnCooldownMultiplier : 1;
  if (now < lastClick + clickCooldown * turnFactor) return {};
  // Set before the checks below, so a click that is then rejected starts the cooldown as well.
  lastClick = now;

  if (!WorldInput::HasPointer()) return {};
  if (!click.isRight && CameraWASD_ReturnToShip::IsMouseInBorderScrollZone()) return {};

  const Vec2 place = camera->ScreenToWorld(MobileInput::PointerPosition()).XY();
  const auto* repairSign = Get<ShipRepairIndicator>();
  // The repair sign takes only primary clicks; a right click on it can still move the ship.
  if (click.isPrimary && repairSign && repairSign->IsAt(place)) return {};
  const Input& input = Input::Get();
  if (click.isPrimary && (input.IsHeld(Key::LeftAlt) || input.IsHeld(Key::RightAlt)))
    if (const NetIdentity* other = FindOtherPlayer(place)) {
      const auto& ship = *other->Get<ShipIdentity>();
      // An empty player name is replaced by the name of the ship's object.
      ChatUI::ShowLocalPlayerInfoNotification(
          ship.guildTag, ship.playerName.empty() ? ship.GetObject().name : ship.playerName,
          ship.playerId);
      return {};
    }
  // From here on the order of the tests decides what a click means. A forced click skips quest
  // icons and targets, but still goes to the middle of flotsam and still can't end on an island.
  if (!click.isForced)
    if (QuestIslandIcon* icon = FindQuestIslandIcon(place)) {
      icon->TryHandleClickFromWorldInput();
      return {};
    }
  // Tested before the island and the targets, and aims at the object's own position instead of the
  // pointer's.
  if (const GlitterEntity* glitter = FindGlitter(place))
    return glitter->GetObject().Position().XY();
  if (IsIsland(place)) return WaterBesideSign(place);
  if (!click.isForced && FindTarget(place)) return {};
  return place;
}

void LocalShipClickInput::Send(Vec2 target) {
  const double now = GetWorld().time;
  // Compares cells, not points, so a slightly shifted click in the same cell is a repeat. The
  // window lasts at least 0.01 seconds, and without a grid nothing is held back.
  if (lastSent && now < lastSentTime + std::max(duplicateTargetCooldown, 0.01f) && grid &&
      grid->At(*lastSent) == grid->At(target))
    return;
  Get<ShipRouteMove>()->OrderMove(target);
  lastSent = target;
  lastSentTime = now;
}

uint32_t LocalShipClickInput::NpcLayers() const {
  return LayerMask(GetWorld().LayerNamed(npcMask));
}

bool LocalShipClickInput::IsIsland(Vec2 place) const {
  return grid && EdgeSpawnSafety::IsBlocked(grid.Get(), grid->At(place));
}

std::optional<Vec2> LocalShipClickInput::WaterBesideSign(Vec2 place) const {
  bool isSign = false;
  GetWorld().ForEach<QuestIslandIcon>(
      [&](const QuestIslandIcon& giver) { isSign |= giver.IsSignAt(place); });
  // Any other click on an island gives no target.
  if (!isSign) return {};
  static constexpr int farthest = 8;  // cells
  // The grid is present here, because IsIsland is false without one.
  return EdgeSpawnSafety::GetSafeGridPosition(grid.Get(), nullptr, Vec3(place), farthest, 0).XY();
}

GlitterEntity* LocalShipClickInput::FindGlitter(Vec2 place) const {
  const Collider* hit = FindColliderAt(place, NpcLayers());
  return hit ? hit->GetObject().GetAbove<GlitterEntity>() : nullptr;
}

// What lies right under the pointer goes before what is only near it.
NetIdentity* LocalShipClickInput::FindTarget(Vec2 place) const {
  const Collider* hit = FindColliderAt(place, NpcLayers());
  // The wider search runs only if nothing lies exactly under the pointer.
  if (!hit) hit = FindCollider(place, std::max(npcClickRadius, 0.f), NpcLayers());
  // Flotsam is no target, so the search goes on with other players' ships.
  if (hit && !hit->GetObject().GetAbove<GlitterEntity>())
    return hit->GetObject().GetAbove<NetIdentity>();
  return FindOtherPlayer(place);
}

NetIdentity* LocalShipClickInput::FindOtherPlayer(Vec2 place) const {
  std::array<Collider*, 24> hits;
  // Looks at no more than 24 colliders and falls back to a radius of 0.1 if none is set.
  const size_t count = FindColliders(place, npcClickRadius > 0 ? npcClickRadius : 0.1f, hits);
  for (size_t i = 0; i < count; ++i) {
    auto* ship = hits[i]->GetObject().GetAbove<NetIdentity>();
    // Takes the first match, not the nearest. The own ship is skipped, and so is what has no
    // PlayerHealth.
    if (ship && ship != Identity() && ship->Get<PlayerHealth>()) return ship;
  }
  return nullptr;
}

// The nearest whose collider is hit, else the nearest whose picture is.
QuestIslandIcon* LocalShipClickInput::FindQuestIslandIcon(Vec2 place) const {
  QuestIslandIcon* nearest = nullptr;
  float nearestDistance = INFINITY;
  auto offer = [&](QuestIslandIcon& icon) {
    const float distance = Distance(place, icon.GetObject().Position().XY());
    // On equal distances the icon offered first stays.
    if (distance >= nearestDistance) return;
    nearest = &icon;
    nearestDistance = distance;
  };
  std::array<Collider*, 32> hits;
  const size_t count = FindColliders(place, std::max(npcClickRadius, 0.05f), hits);
  for (size_t i = 0; i < count; ++i)
    if (auto* icon = hits[i]->GetObject().GetAbove<QuestIslandIcon>()) offer(*icon);
  // An icon hit by its collider wins even if the picture of another is nearer.
  if (nearest) return nearest;
  GetWorld().ForEach<QuestIslandIcon>([&](QuestIslandIcon& icon) {
    if (icon.IsAt(place)) offer(icon);
  });
  return nearest;
}
