#include "client/hud/combat_target_ui.h"
#include "client/hud/floating_damage_text.h"
#include "client/hud/reward_notification_ui.h"
#include "client/view/npc_ship_wake_trail.h"
#include "combat/cannonball_projectile.h"
#include "combat/elmo_slow_debuff.h"
#include "engine/world.h"
#include "npc/npc_ship.h"
#include "world/npc_route_move.h"

static constexpr int ballsOfVolley = 3;
static constexpr float heightOfTowerGuns = 0.45f;
static constexpr Color red{1, 0, 0, 1};

void NpcShip::OnClientStart() {
  if (!GetWorld().headless) GetObject().GetOrAdd<NpcShipWakeTrail>();
  look.OnClientStart(mapId);
}

void NpcShip::ShowSinking() {
  Get<NpcRouteMove>()->ClientStopImmediate();
  look.Sink();
}

void NpcShip::OnElmoEndTimeChanged(const double&, const double& now) {
  ElmoSlowDebuff::OnEndTimeChanged(GetObject(), now);
}

void NpcShip::ShowShot(Ref<NetIdentity> target, int damage, bool hasArmor) {
  if (!target || !look.IsOnShownMap()) return;
  const Vec3 guns = GetObject().Position() + Vec3{0, isGuildIslandTower ? heightOfTowerGuns : 0};
  CannonballProjectile::SpawnVolleyTracking(guns, target->GetObject(), ballsOfVolley, false, damage,
                                            red, &GetObject(), false, hasArmor, true);
  if (!target->IsLocalPlayer()) return;
  if (auto* panel = target->Get<CombatTargetUI>()) panel->OnBeingAttackedBy(*this);
}

void NpcShip::ShowDamage(int damage, bool isCrit) {
  if (!look.IsOnShownMap()) return;
  if (isCrit)
    FloatingDamageText::SpawnCrit(GetObject().Position(), damage);
  else
    FloatingDamageText::Spawn(GetObject().Position(), damage, {});
}

void NpcShip::ShowDamageOnPlayer(Ref<NetIdentity> player, int damage) {
  if (player && look.IsOnShownMap())
    FloatingDamageText::Spawn(player->GetObject().Position(), damage, red);
}

void NpcShip::ShowReward(int gold, int pearls, int exp, bool isKiller) {
  if (look.IsOnShownMap())
    RewardNotificationUI::ShowNpcReward(gold, pearls, exp, npcName, isKiller);
}

void NpcShip::ShowMapDesign() {
  if (auto* lines = RewardNotificationUI::Instance())
    lines->ShowLine("Raid Map Design unlocked permanently!");
}
