#include "client/hud/combat_target_ui.h"
#include "client/hud/floating_damage_text.h"
#include "client/hud/reward_notification_ui.h"
#include "client/view/npc_ship_wake_trail.h"
#include "combat/cannonball_projectile.h"
#include "combat/elmo_projectile.h"
#include "combat/elmo_slow_debuff.h"
#include "combat/entity_fade_effect.h"
#include "engine/colliders.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"
#include "npc/npc_health_bar.h"
#include "npc/npc_name_display.h"
#include "npc/npc_selection_ring.h"
#include "npc/npc_ship.h"
#include "world/map_zone_manager.h"
#include "world/npc_route_move.h"

static constexpr double timeOfFlight = 0.6;  // of the last balls
static constexpr float sinkingTime = 1.5f;
static constexpr double leastElmoTime = 0.5;
static constexpr int ballsOfVolley = 3;
static constexpr Color red{1, 0, 0, 1};

static std::vector<SpriteRenderer*> BodyOf(const Object& ship) {
  return ship.Child("Ship")->GetAllBelow<SpriteRenderer>(true);
}
static void SetOpacity(const Object& ship, float opacity) {
  for (auto* part : BodyOf(ship)) {
    Color tint = part->Tint();
    tint.a = opacity;
    part->SetTint(tint);
  }
}

void NpcShip::OnClientStart() {
  if (GetWorld().headless) return;
  GetObject().GetOrAdd<NpcShipWakeTrail>();
  ClientSetVisibleForMap(MapZoneManager::ShouldShowObjectForLocalMap(mapId));
  if (look == Look::Afloat) Get<EntityFadeEffect>()->StartFadeIn();
}

void NpcShip::ClientSetVisibleForMap(bool visible) {
  isOnShownMap = visible;
  Show(look);
}

void NpcShip::Show(Look next) {
  look = next;
  const bool isWhole = isOnShownMap && (look == Look::Afloat || look == Look::Hit);
  for (auto* part : BodyOf(GetObject()))
    part->SetEnabled(isWhole || (isOnShownMap && look == Look::Sinking));
  Get<Collider>()->SetEnabled(isOnShownMap && look == Look::Afloat);
  Get<NpcHealthBar>()->SetVisible(isWhole);
  Get<NpcNameDisplay>()->SetVisible(isWhole);
  if (!isWhole) Get<NpcSelectionRing>()->HideAll();
}

void NpcShip::ShowSinking() {
  if (GetWorld().headless) return;
  Get<NpcRouteMove>()->ClientStopImmediate();
  sinking = Start(Sink());
}

Routine NpcShip::Sink() {
  Show(Look::Hit);
  co_await Seconds{timeOfFlight};
  Show(Look::Sinking);
  for (float age = 0; age < sinkingTime; age += float(GetWorld().deltaTime)) {
    SetOpacity(GetObject(), 1 - age / sinkingTime);
    co_await NextFrame{};
  }
  Show(Look::Gone);
}

void NpcShip::ShowRespawn() {
  if (GetWorld().headless) return;
  sinking.Stop();
  SetOpacity(GetObject(), 1);
  Show(Look::Afloat);
  Get<EntityFadeEffect>()->StartFadeIn();
}

void NpcShip::OnDeadChanged(const bool&, const bool& now) {
  if (now && look == Look::Afloat) Show(Look::Gone);
}

void NpcShip::OnElmoEndTimeChanged(const double&, const double& now) {
  const double left = now - NetworkTime();
  if (left > leastElmoTime && !ElmoProjectile::HasActiveProjectileFor(GetObject()))
    GetObject().GetOrAdd<ElmoSlowDebuff>().StartClientEffect(float(left));
}

void NpcShip::ShowShot(Ref<NetIdentity> target, int damage, bool hasArmor) {
  if (!target || !isOnShownMap) return;
  CannonballProjectile::SpawnVolleyTracking(GetObject().Position(), target->GetObject(),
                                            ballsOfVolley, false, damage, red, &GetObject(), false,
                                            hasArmor, true);
  if (!target->IsLocalPlayer()) return;
  if (auto* panel = target->Get<CombatTargetUI>()) panel->OnBeingAttackedBy(*this);
}

void NpcShip::ShowDamage(int damage, bool isCrit) {
  if (!isOnShownMap) return;
  if (isCrit)
    FloatingDamageText::SpawnCrit(GetObject().Position(), damage);
  else
    FloatingDamageText::Spawn(GetObject().Position(), damage, {});
}

void NpcShip::ShowDamageOnPlayer(Ref<NetIdentity> player, int damage) {
  if (player && isOnShownMap)
    FloatingDamageText::Spawn(player->GetObject().Position(), damage, red);
}

void NpcShip::ShowReward(int gold, int pearls, int exp, bool isKiller) {
  if (isOnShownMap) RewardNotificationUI::ShowNpcReward(gold, pearls, exp, npcName, isKiller);
}

void NpcShip::ShowMapDesign() {
  if (auto* lines = RewardNotificationUI::Instance())
    lines->ShowLine("Raid Map Design unlocked permanently!");
}
