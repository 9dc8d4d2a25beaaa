/*
 * Turns the server's messages about the event map into a bar, notification lines and a text at the
 * boss. A countdown message sets secondsLeft, and ShowBar derives the bar from that and the
 * current map. State messages are only stored, for the static getters to read.
 */
#include "world/tropical_client_ui.h"

#include <algorithm>

#include "client/hud/action_bar.h"
#include "client/hud/reward_notification_ui.h"
#include "combat/player_health.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/record.h"
#include "world/boss_spawn_text.h"
#include "world/map_zone_manager.h"

static constexpr double pauseBetweenLeaveRequests = 0.25;

bool TropicalClientUI::InsideTropical() {
  return MapZoneManager::LocalPlayerMapId() == "TropicalMap";
}

const TropicalStateMessage& TropicalClientUI::State() {
  static const TropicalStateMessage unknown;
  const auto* ui = World::Current().FindFirst<TropicalClientUI>();
  return ui ? ui->state : unknown;
}

static void Announce(const TropicalBossEventMessage& news) {
  // Has to come before Instance, whose result is used without a check.
  RewardNotificationUI::EnsureExists();
  auto* lines = RewardNotificationUI::Instance();
  if (news.kind == 2) lines->ShowLine("The Tropical Boss has been defeated!");
  if (news.kind != 1) return;
  const std::string name = news.bossName.value_or("");
  // A boss without a name, or with an empty one, is announced as "The Boss".
  const std::string boss = name.empty() ? "The Boss" : AsWritten(name);
  BossSpawnText::Spawn(news.pos, boss);
  lines->ShowLine(boss + " has emerged! Hunt it down!");
}

void TropicalClientUI::OnCreate() {
  NetClient& client = NetClient::Current();
  client.Handle<TropicalCountdownMessage>(*this, [this](auto& message) {
    const int before = secondsLeft;
    // Kind 0 ends the countdown whatever its seconds say, and negative seconds count as none.
    secondsLeft = message.kind ? std::max(message.seconds, 0) : 0;
    ShowBar();
    // Only the first message of a countdown sets its beginning. Those for 4, 3 and 2 seconds find
    // before above 0 and leave it alone.
    if (!before) countdownBegan = GetWorld().time;
    if (before && !secondsLeft) After(0.1, [this] { TellOfHit(); });
  });
  client.Handle<TropicalStateMessage>(*this, [this](auto& message) { state = message; });
  client.Handle<TropicalBossEventMessage>(*this, Announce);
}

// The map changes behind a countdown's end, and the logout borrows the place of this bar.
void TropicalClientUI::OnUpdate() {
  const ActionBar* bar = ActionBar::For(ActionBar::Teleport);
  // Compares only whether the bar is shown, so a bar that is up with another text is left as it
  // is.
  if (bar && bar->IsShown() != (secondsLeft > 0 || InsideTropical())) ShowBar();
}

void TropicalClientUI::OnDestroy() {
  if (ActionBar* bar = ActionBar::For(ActionBar::Teleport)) bar->Hide();
}

void TropicalClientUI::ShowBar() {
  ActionBar* bar = ActionBar::For(ActionBar::Teleport);
  if (!bar) return;
  // A running countdown comes first, so inside the event map the way out gives place to the cancel
  // button.
  if (secondsLeft > 0)
    bar->Show("CANCEL TELEPORT", Concat(secondsLeft),
              [] { NetClient::Current().Send(TropicalCancelMessage{}); });
  else if (InsideTropical())
    bar->Show("TELEPORT OUT OF TROPICAL MAP", "", [this] { Leave(); });
  else
    bar->Hide();
}

// A moment later, as the lost hit points may come behind the countdown's end.
void TropicalClientUI::TellOfHit() {
  // A countdown also ends by a cancel or by arrival. Only damage since its beginning brings the
  // line: begun at 10, a hit at 12.3 counts and one at 9 doesn't.
  if (Get<PlayerHealth>()->lastDamagedTime >= countdownBegan)
    RewardNotificationUI::ShowLine("A hit has stopped the teleport.");
}

void TropicalClientUI::Leave() {
  if (leaveRequest.TryBegin(pauseBetweenLeaveRequests))
    NetClient::Current().Send(TropicalLeaveRequestMessage{});
}
