/*
 * Turns what happens to a ship's hit points, death and slowdown into what the player sees: health
 * bar, target panel, click area and sinking hull.
 */
#include "client/hud/combat_target_ui.h"
#include "client/hud/hit_point_bar.h"
#include "client/view/afloat.h"
#include "combat/elmo_slow_debuff.h"
#include "combat/player_health.h"
#include "engine/colliders.h"
#include "engine/world.h"

void PlayerHealth::OnLocalPlayerStart() {
  // Minus infinity makes the last hit endlessly long ago, so a new ship doesn't count as just
  // damaged.
  lastDamagedTime = -INFINITY;  // the ship comes as it is
  if (!GetWorld().headless) GetObject().GetOrAdd<HitPointBar>();
}

void PlayerHealth::ShowWhoAttacks(Ref<NetIdentity> attacker) {
  if (auto* panel = Get<CombatTargetUI>(); panel && attacker)
    panel->OnBeingAttackedByPlayer(*attacker);
}
void PlayerHealth::ShowWhoRepairs(Ref<NetIdentity> healer) {
  if (auto* panel = Get<CombatTargetUI>(); panel && healer) panel->OnBeingRepairedByPlayer(*healer);
}

// Only a fall counts as damage; a repair leaves the time alone.
void PlayerHealth::OnHpSeen(const int& before, const int& now) {
  if (now < before) lastDamagedTime = GetWorld().time;
}

void PlayerHealth::OnIsDeadChanged(const bool&, const bool&) {
  // Nobody aims at a wreck.
  if (auto* clickArea = Get<BoxCollider>()) clickArea->SetEnabled(!isDead);
  // Follows isDead both ways, so a revived ship stops sinking.
  if (auto* hull = GetObject().GetBelow<Afloat>()) hull->isSinking = isDead;
}

void PlayerHealth::OnElmoEndTimeChanged(const double&, const double& now) {
  ElmoSlowDebuff::OnEndTimeChanged(GetObject(), now);
}
