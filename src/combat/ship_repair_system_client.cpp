/*
 * Turns clicks into repair orders and the synced flag into stars. A click asks for a start or a
 * stop by what this client knows of the flag and the hit points. The answer comes back as a change
 * of the flag, and OnRepairChanged then starts Sparkle, for other players' ships as well as the
 * own one.
 */
#include "client/hud/repair_button.h"
#include "client/hud/reward_notification_ui.h"
#include "client/shell/game_keybinds.h"
#include "combat/effect_pictures.h"
#include "combat/player_health.h"
#include "combat/ship_repair_indicator.h"
#include "combat/ship_repair_system.h"
#include "engine/draw/particles.h"
#include "engine/world.h"

static constexpr double sparkleInterval = 0.4, teleportTime = 0.05, fullNoticeInterval = 3;
static constexpr float starLifetime = 1.2f;
static constexpr int orderOverShips = 15;

void ShipRepairSystem::OnLocalPlayerStart() {
  if (GetWorld().headless) return;
  GetObject().GetOrAdd<RepairButton>();
  GetObject().GetOrAdd<ShipRepairIndicator>();
}

void ShipRepairSystem::OnRepairClicked() {
  const auto& health = *Get<PlayerHealth>();
  // Tested before the hit points, so a click during a repair is a stop order even if the ship has
  // just become full.
  if (isRepairing) return CmdStopRepair();
  if (health.hp < health.maxHp) return CmdStartRepair();
  if (fullNotice.TryBegin(fullNoticeInterval))
    RewardNotificationUI::ShowLine("Your health is full, you can't repair right now!");
}

void ShipRepairSystem::SuppressEffectsAfterTeleport() {
  // Sparkle emits nothing while this runs, and the stars already out are removed, so none stay
  // behind at the old place.
  teleport.Begin(teleportTime);
  if (stars) stars->Clear();
}

void ShipRepairSystem::OnRepairChanged(const bool&, const bool& isOn) {
  // Switching off needs no work, as Sparkle sees the flag at its next wake-up. If the repair
  // restarts within those 0.4 seconds, the old routine simply goes on; a second one would double
  // the stars.
  if (!isOn || GetWorld().headless || sparkling.IsRunning()) return;
  if (!stars) AddStars();
  sparkling = Start(Sparkle());
}

void ShipRepairSystem::AddStars() {
  stars = GetWorld().Create("RepairFX", &GetObject()).Add<Particles>();
  stars->SetOrder(orderOverShips);
  stars->frames = LoadEffectPictures("healtheffect", {0.8f, 1, 0.8f}, {0.3f, 0.8f, 0.3f});
  stars->frameSeconds = 2 * starLifetime;  // each keeps its picture
  stars->opacity = {{0, 0.8f}, {1, 0}};
}

Routine ShipRepairSystem::Sparkle() {
  // A star that is not wanted is skipped without leaving the loop, so the effect returns by itself
  // while the repair lasts. With a life of 1.2 seconds and one star every 0.4, about three are
  // visible at once.
  for (; isRepairing; co_await Seconds{sparkleInterval})
    if (GameKeybinds::Get().RepairEffectEnabled && !teleport.IsRunning())
      stars->Emit({.position = GetObject().Position().XY(),
                   .velocity = {0, 0.5f},
                   .life = starLifetime,
                   .size = 1.3f});
}
