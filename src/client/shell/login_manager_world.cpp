/*
 * Takes a logged-in player from the loading screen into play, and back out through a logout
 * countdown or a complete teardown. Loading progress feeds the screen until it is finished; then
 * the world opens, the hidden ship returns and, on a first entrance, the HUD is set up. Member
 * flags carry the state between these calls, and OnUpdate reads some of them each frame to keep
 * the ship hidden, to cancel a countdown or to watch the connection. The server counts down to the
 * logout, while the client displays the number and can cancel.
 */
#include "client/hud/action_bar.h"
#include "client/hud/reward_notification_ui.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/loading_screen.h"
#include "client/shell/localization_manager.h"
#include "client/shell/login_manager.h"
#include "client/shell/logout_disconnect_panel_ui.h"
#include "client/shell/ping_display_ui.h"
#include "client/shell/player_death_ui_manager.h"
#include "client/shell/settings_menu.h"
#include "client/shell/side_menu_toggle.h"
#include "client/shell/ui_configurator.h"
#include "client/view/client_freeze_detector.h"
#include "client/view/mobile_input.h"
#include "combat/player_health.h"
#include "engine/draw/visual.h"
#include "engine/input.h"
#include "engine/text.h"
#include "engine/ui/canvas.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/record.h"
#include "protocol/presence_messages.h"
#include "world/ship_route_move.h"

// How LoginManager opens the world after a login, and how the player leaves it.

static constexpr double longestAnswer = 5;  // seconds until a countdown that the player asked for

static LoginManager* Current() { return World::Current().FindFirst<LoginManager>(); }

bool LoginManager::IsGameplayReady() {
  const LoginManager* login = Current();
  return login && login->isGameplayReady;
}

bool LoginManager::IsLoginLoadingScreenVisible() {
  const LoginManager* login = Current();
  return login && login->loadingScreen && login->loadingScreen->IsShown();
}

void LoginManager::OnUpdate() {
  // Repeated each frame, because the ship may appear, or gain enabled parts, after the flag was
  // set.
  if (isShipHidden) HideLocalPlayerShip();
  if (isSentAway && (Input::Get().FirstWentDown() || MobileInput::PointerDown(0))) CancelLogout();
  if (isGameplayReady) WatchConnection();
}

// It takes much longer to be given up.
void LoginManager::WatchConnection() {
  static constexpr double patience = 3, noticeInterval = 3.5;
  // Silence is tested first, so the notice cooldown starts only once there is something to say. In
  // an unbroken silence the line comes at about 3, 6.5 and 10 seconds.
  if (NetClient::Current().SecondsOfSilence() < patience || !silenceNotice.TryBegin(noticeInterval))
    return;
  if (auto* lines = RewardNotificationUI::Instance())
    lines->AddLine("The connection is interrupted. Looking for the server...");
}

void LoginManager::OnLoadingProgress(float progress, const std::string& status) {
  // Before the login is accepted the status belongs on the login panel; afterwards the loading
  // screen takes it and is opened by the first report.
  if (!isLoggedIn) return ShowStatus(status);
  if (!loadingScreen) return;
  if (!loadingScreen->IsShown()) loadingScreen->Show(status);
  loadingScreen->Advance(progress, status);
}

Routine LoginManager::EnterWhenLoaded() {
  ClientFreezeDetector::ActivateWorldHardResyncWindow(4);
  if (loadingScreen && loadingScreen->IsShown()) {
    loadingScreen->Finish();
    while (!loadingScreen->IsComplete()) co_await NextFrame{};
  }
  EnterWorld();
}

void LoginManager::EnterWorld() {
  // The loading screen must be gone before ForceDeathState below, since the death panel stays
  // hidden while that screen is visible.
  if (loadingScreen) loadingScreen->Hide();
  ShowLocalPlayerShip();
  isGameplayReady = true;
  GameKeybinds::Get().ApplyFrameRate();
  PingDisplayUI::SetVisibleWhenInGame(true);

  const NetIdentity* ship = LocalPlayer();
  const auto* health = ship ? ship->Get<PlayerHealth>() : nullptr;
  const bool isDead = health && health->isDead;
  if (isDead)
    if (auto* panel = GetWorld().FindFirst<PlayerDeathUIManager>()) panel->ForceDeathState();

  // Everything above happens on each entry. The exchange hands back the old flag, so what follows
  // runs once, until the flag is cleared again.
  if (std::exchange(hasEnteredWorld, true)) return;
  if (logoutButton) logoutButton->GetObject().SetActive(true);
  OpenHud();
  if (isDead) return;
  const auto* mover = ship ? ship->Get<ShipRouteMove>() : nullptr;
  // A ship without a mover or a name gets the general greeting.
  const std::string name = mover ? mover->playerName : "";
  RewardNotificationUI::ShowLine(name.empty() ? "Welcome aboard!"
                                              : Concat("Welcome aboard, ", AsWritten(name), "!"));
}

void LoginManager::OpenHud() {
  World& world = GetWorld();
  if (auto* settings = world.FindFirst<SettingsMenu>()) settings->StartAmbientAfterLogin();
  RestoreSceneCanvases();
  if (auto* bar = world.FindFirst<SideMenuToggle>()) {
    bar->Open();
    bar->ForceRefreshPanel();
  }
  if (auto* hotbar = world.FindFirst<SideMenuToggle2>()) hotbar->ForceRefreshPanel();
  Start(ArrangeHud());
}

// Twice: some elements are made only in the first frame of play.
Routine LoginManager::ArrangeHud() {
  for (int i = 0; i < 2; ++i) {
    co_await NextFrame{};
    UIConfigurator::ApplySavedPositions();
  }
}

// Parts of the HUD that an earlier session may have hidden.
void LoginManager::RestoreSceneCanvases() {
  GetWorld().ForEach<RectTransform>(
      [](RectTransform& element) {
        Object& object = element.GetObject();
        const std::string& name = object.name;
        if (name != "Dezidur-I-Menus" && name != "menuja" && name != "menuja2") return;
        object.SetActive(true);
        if (auto* canvas = object.Get<Canvas>()) canvas->SetEnabled(true);
      },
      true);
}

// Back to how things were before the login.
void LoginManager::LeaveWorld() {
  isLoggedIn = isGameplayReady = isShipHidden = false;
  // The parts are forgotten without being enabled again, unlike in ShowLocalPlayerShip.
  hiddenParts.clear();
  entering.Stop();
  // Comes before Disconnect, because it still needs the own ship to end its teleport grace.
  ResetLogoutUI();
  ActionBar::HideAll();
  if (logoutButton) logoutButton->GetObject().SetActive(false);
  if (loadingScreen) loadingScreen->Hide();
  PlayerDeathUIManager::ResetDeathState();
  NetClient::Current().Disconnect();
}

// Remembers only the parts it turns off itself, so those that were already off stay off later.
// With five parts and two of them off, three are recorded; the next frame finds none enabled and
// adds nothing.
void LoginManager::HideLocalPlayerShip() {
  const NetIdentity* ship = LocalPlayer();
  if (!ship) return;
  for (Visual* part : ship->GetObject().GetAllBelow<Visual>())
    if (part->IsEnabled()) {
      part->SetEnabled(false);
      hiddenParts.push_back(part);
    }
}

void LoginManager::ShowLocalPlayerShip() {
  // Cleared first, or OnUpdate would hide the ship again in the next frame.
  isShipHidden = false;
  for (auto& part : std::exchange(hiddenParts, {}))
    if (part) part->SetEnabled(true);
}

void LoginManager::RequestLogout() {
  // The same request serves as a toggle: during a countdown it cancels instead of asking again.
  if (isLogoutCountdownActive) return CancelLogout();
  if (!isLoggedIn) return;
  // Marks the coming countdown as the player's own; OnLogoutCountdown checks whether this time is
  // still running.
  askingToLeave.Begin(longestAnswer);
  NetClient::Current().Send(LogoutRequestMessage{});
}

// The client itself knows best where its ship is while it comes to rest.
static void SetTeleportGrace(float seconds) {
  if (NetIdentity* ship = LocalPlayer())
    if (auto* mover = ship->Get<ShipRouteMove>()) mover->SetTeleportGrace(seconds);
}

void LoginManager::OnLogoutCountdown(int seconds) {
  // The value -1 means that the countdown is off; other values are shown as the seconds left.
  if (seconds == -1) return ResetLogoutUI();
  if (!std::exchange(isLogoutCountdownActive, true)) {
    // Decided on the first tick only. If the player asked 2 seconds ago, the 5 second window still
    // runs and this is false. Without a recent request it is true, and OnUpdate then lets any
    // press cancel the countdown.
    isSentAway = !askingToLeave.IsRunning();
    SetTeleportGrace(15);
  }
  if (auto* bar = ActionBar::For(ActionBar::Logout))
    bar->Show("CANCEL LOGOUT", Concat(seconds), [this] { CancelLogout(); });
}

void LoginManager::CancelLogout() {
  if (!isLogoutCountdownActive) return;
  NetClient::Current().Send(LogoutCancelMessage{});
  // The display is reset at once, without waiting for the server to confirm.
  ResetLogoutUI();
}

void LoginManager::ResetLogoutUI() {
  // Reached from a cancel, from the server's -1 and from LeaveWorld; without an active countdown
  // it changes nothing.
  if (!std::exchange(isLogoutCountdownActive, false)) return;
  isSentAway = false;
  SetTeleportGrace(0);
  if (auto* bar = ActionBar::For(ActionBar::Logout)) bar->Hide();
}

void LoginManager::LogInAgain() {
  disconnectPanel->Hide();
  if (lastLogin.username.empty()) return ShowLoginUI();
  Begin(lastLogin);
  // Showing the reconnect status now would cover the reason for the failure.
  if (!attempt.kind) return;  // it failed at once
  ShowStatus("Reconnecting...");
  if (loadingScreen) loadingScreen->Show("Reconnecting...");
}
