#include "client/hud/repair_button.h"
#include "client/hud/reward_notification_ui.h"
#include "client/shell/game_keybinds.h"
#include "combat/player_health.h"
#include "combat/repair_effect_float.h"
#include "combat/ship_repair_indicator.h"
#include "combat/ship_repair_system.h"
#include "engine/world.h"

static constexpr double sparkleInterval = 0.4, teleportTime = 0.05, fullNoticeInterval = 3;

void ShipRepairSystem::OnLocalPlayerStart() {
  if (GetWorld().headless) return;
  GetObject().GetOrAdd<RepairButton>();
  GetObject().GetOrAdd<ShipRepairIndicator>();
}

void ShipRepairSystem::OnRepairClicked() {
  const auto& health = *Get<PlayerHealth>();
  if (isRepairing) return CmdStopRepair();
  if (health.hp < health.maxHp) return CmdStartRepair();
  if (!fullNotice.TryBegin(fullNoticeInterval)) return;
  RewardNotificationUI::EnsureExists();
  if (auto* lines = RewardNotificationUI::Instance())
    lines->ShowLine("Your health is full, you can't repair right now!");
}

void ShipRepairSystem::SuppressEffectsAfterTeleport() { teleport.Begin(teleportTime); }

void ShipRepairSystem::OnRepairChanged(const bool&, const bool& isOn) {
  if (isOn && !GetWorld().headless && !sparkling.IsRunning()) sparkling = Start(Sparkle());
}

Routine ShipRepairSystem::Sparkle() {
  for (; isRepairing; co_await Seconds{sparkleInterval})
    if (GameKeybinds::Get().RepairEffectEnabled && !teleport.IsRunning())
      RepairEffectFloat::Spawn(GetObject().Position());
}
