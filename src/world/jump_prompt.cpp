/*
 * Works out each frame whether the ship is at an edge whose neighbouring map its player may enter,
 * and turns that into a button, a refusal with a countdown, or nothing. The button and the key
 * both end in Jump, which leaves the rest to MapZoneManager::TryJump. That looks up the edge
 * again, so the checks here decide what the player sees, not whether a request goes out.
 */
#include "world/jump_prompt.h"

#include <cmath>

#include "client/hud/action_bar.h"
#include "client/hud/reward_notification_ui.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/login_manager.h"
#include "client/view/world_input.h"
#include "combat/player_health.h"
#include "engine/text.h"
#include "engine/world.h"
#include "world/map_zone_manager.h"

static constexpr double secondsBetweenNotices = 3;

void JumpPrompt::OnUpdate() {
  const auto& ship = *Get<MapZoneManager>();
  const MapEdge* edge = LoginManager::IsGameplayReady() ? ship.ReachedEdge() : nullptr;
  const std::string map = edge ? ship.FindZone(ship.currentMapId)->*edge->neighbour : "";
  const bool isOpen = edge && ship.PlayerLevel() >= MapZoneManager::GetRequiredLevelForMap(map);
  // Only a map that is open by level and PvE has a wait, so a player of too low a level sees
  // neither button nor countdown.
  const int wait = isOpen && MapZoneManager::IsPveMapId(map) ? SecondsLocked() : 0;

  Offer(isOpen && !wait);
  if (wait) {
    Refuse(map, wait);
  } else {
    refusedMap.clear();
    firstHint.Hide();
    secondHint.Hide();
  }

  const auto* health = Get<PlayerHealth>();
  if (!(health && health->isDead) && GetWorld().time >= keyWorksAt &&
      WorldInput::WentDown(GameKeybinds::Get().MapJump))
    Jump();
}

// The server refuses after any damage, so the player need not ask.
int JumpPrompt::SecondsLocked() const {
  const auto* health = Get<PlayerHealth>();
  if (!health) return 0;
  const double end = health->lastDamagedTime + MapZoneManager::jumpLockAfterDamage;
  // Rounded up, so 0 means that the lock is over: 5.2 s left gives 6, and 0.1 s left still gives
  // 1.
  return int(std::ceil(std::max(end - GetWorld().time, 0.0)));
}

void JumpPrompt::Offer(bool isPossible) {
  ActionBar* bar = ActionBar::For(ActionBar::Jump);
  if (!bar) return;
  // Tried on each update, so the button comes back if something else has hidden the bar. Hiding
  // happens only once, when an offer ends.
  if (isPossible && !bar->IsShown())
    bar->Show("CLICK HERE TO JUMP", "", [this] { Jump(); });
  else if (isOffered && !isPossible)
    bar->Hide();
  isOffered = isPossible;
}

void JumpPrompt::Refuse(const std::string& map, int seconds) {
  firstHint.Show("<color=orange>You cannot jump to this PvE map yet.</color>");
  secondHint.Show(Concat("<color=white>You were damaged recently. Wait ", seconds, "s.</color>"));

  const double now = GetWorld().time;
  // The hints follow the countdown each frame, but the notice lines wait three seconds unless the
  // map is another. OnUpdate clears refusedMap when the wait is over, so the next refusal speaks
  // at once.
  if (refusedMap == map && now < nextNotice) return;
  refusedMap = map;
  nextNotice = now + secondsBetweenNotices;
  RewardNotificationUI::EnsureExists();
  if (auto* lines = RewardNotificationUI::Instance()) {
    lines->ShowLine(Concat("You cannot jump to PvE map ", map, " yet."));
    lines->ShowLine(Concat("You were recently damaged. Wait ", seconds, "s."));
  }
}

void JumpPrompt::Jump() {
  auto& ship = *Get<MapZoneManager>();
  ship.TryJump();
  keyWorksAt = GetWorld().time + ship.JumpRequestCooldown();
}

void JumpPrompt::OnDestroy() {
  Offer(false);
  firstHint.Remove();
  secondHint.Remove();
}
