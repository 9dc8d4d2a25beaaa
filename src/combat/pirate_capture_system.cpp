/*
 * Finds out whom a ship could board, with the same search on the client and on the server. A
 * victim must be within range, afloat and with lowered sails; FindVictim then looks either among
 * the protected ships or among the others. The local player's ship also gets the boarding button
 * here.
 */
#include "combat/pirate_capture_system.h"

#include "client/hud/boarding_button.h"
#include "client/hud/reward_notification_ui.h"
#include "combat/player_health.h"
#include "engine/world.h"
#include "persistence/player_snapshot.h"
#include "world/sail_control.h"

static const Registered<PirateCaptureSystem> registered;

static constexpr float captureRange = 1.5f;  // world units
static constexpr double protectionTime = 3600;

bool PirateCaptureSystem::IsDefenceless() const {
  // Only the server can judge these two, so a client may see a victim that the server refuses.
  if (IsServerActive() && (!Owner() || !HasItsStoredState(GetObject()))) return false;
  return !Get<PlayerHealth>()->isDead && Get<SailControl>()->AreSailsLowered();
}

bool PirateCaptureSystem::IsProtected() const {
  // The initial -9999 lies more than 3600 seconds before a clock that starts at 0, so a ship never
  // boarded is unprotected from the start.
  return NetworkTime() - lastCapturedTime < protectionTime;
}

PirateCaptureSystem* PirateCaptureSystem::FindVictim(bool isProtected) const {
  PirateCaptureSystem* nearest = nullptr;
  // Shrinks with each ship found, so the last one kept is the nearest. A ship at exactly the range
  // is out.
  float distance = captureRange;
  GetWorld().ForEach<PirateCaptureSystem>([&](PirateCaptureSystem& ship) {
    const float away = (ship.GetObject().Position() - GetObject().Position()).Length();
    if (&ship == this || away >= distance || !ship.IsDefenceless() ||
        ship.IsProtected() != isProtected)
      return;
    nearest = &ship;
    distance = away;
  });
  return nearest;
}

void PirateCaptureSystem::OnLocalPlayerStart() {
  if (!GetWorld().headless) GetObject().GetOrAdd<BoardingButton>();
}

void PirateCaptureSystem::ShowNotice(std::string text) { RewardNotificationUI::ShowLine(text); }
