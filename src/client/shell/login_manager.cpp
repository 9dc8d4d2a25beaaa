/*
 * Takes a login or registration from the pressed button to the server's answer. Login and Register
 * check the input and pass the cooldown, then Begin stores the one running Attempt and either
 * sends it or connects first, in which case the connected signal sends it. A login asks for a
 * nonce, answers it and waits for the response; a registration is a single message. EndAttempt
 * clears the attempt, and Fail also brings back the login panel. After an accepted login the
 * loading screen takes over, and OnDisconnected chooses what to tell the player by how far he had
 * come.
 */
#include "client/shell/login_manager.h"

#include <algorithm>
#include <cmath>

#include "client/hud/ammo_selection_ui.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/loading_screen.h"
#include "client/shell/localization_manager.h"
#include "client/shell/login_language_selector.h"
#include "client/shell/logout_disconnect_panel_ui.h"
#include "client/shell/ping_display_ui.h"
#include "client/shell/saved_login_list.h"
#include "engine/digest.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "engine/ui/input_field.h"
#include "engine/ui/operation.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/network_manager.h"
#include "net/record.h"
#include "persistence/accounts.h"
#include "protocol/game_version.h"
#include "protocol/login_messages.h"
#include "protocol/presence_messages.h"

static const Registered<LoginManager> registered;
static const OfferedOperation login("LoginManager.Login", &LoginManager::Login);
static const OfferedOperation registration("LoginManager.Register", &LoginManager::Register);

static constexpr double nonceResponseTimeout = 2.5;

Object* LoginManager::FindInScene(std::string_view name) {
  return World::Current().FindInScene(name);
}

static const PerWorld<Signal<>> playerChanged;
Signal<>& LoginManager::PlayerChanged() { return *playerChanged; }

std::string LoginManager::ComputeSHA256(std::string_view text) { return ToHex(Sha256(text)); }

LoginMessage LoginManager::AnswerNonce(const std::string& nonce, const std::string& username,
                                       const std::string& password) {
  // Registration sends this same hash of the password, so the two must change together. The nonce
  // is appended to its hex digits, not to the raw bytes.
  const std::string baseHash = ComputeSHA256(password);
  return {username, baseHash, ComputeSHA256(baseHash + nonce), gameVersion};
}

void LoginManager::Fields(FieldVisitor& field) {
  field("loginPanel", loginPanel);
  field("registerPanel", registerPanel);
  field("usernameInput", usernameInput);
  field("passwordInput", passwordInput);
  field("registerUsernameInput", registerUsernameInput);
  field("registerEmailInput", registerEmailInput);
  field("registerPasswordInput", registerPasswordInput);
  field("registerConfirmPasswordInput", registerConfirmPasswordInput);
  field("rememberLoginToggle", rememberLoginToggle);
  field("savedLogins", savedLogins);
  field("statusText", statusText);
  field("loadingScreen", loadingScreen);
  field("disconnectPanel", disconnectPanel);
  field("logoutButton", logoutButton);
  field("authAttemptCooldownSeconds", authAttemptCooldownSeconds);
}

void LoginManager::OnStart() {
  NetClient& client = NetClient::Current();
  // Begin has stored the attempt before it connects, so it is ready to be sent here.
  client.connected.Add(*this, [this] { SendRequest(); });
  client.disconnected.Add(*this, [this](const std::string& reason) { OnDisconnected(reason); });
  client.Handle<NonceResponseMessage>(
      *this, [this](auto& message) { OnNonceResponse(message.nonce.value_or("")); });
  client.Handle<LoginResponseMessage>(*this, [this](auto& message) {
    OnLoginResponse(message.success, message.message.value_or(""));
  });
  client.Handle<RegisterResponseMessage>(*this, [this](auto& message) {
    OnRegisterResponse(message.success, message.message.value_or(""));
  });
  client.Handle<LoadingProgressMessage>(*this, [this](auto& message) {
    OnLoadingProgress(message.progress, message.status.value_or(""));
  });
  client.Handle<PlayerDataReadyMessage>(*this, [this](auto&) {
    if (NetIdentity* ship = LocalPlayer()) ship->GetObject().GetOrAdd<AmmoSelectionUI>();
    // A repeated message doesn't start a second entry while one is running.
    if (!entering.IsRunning()) entering = Start(EnterWhenLoaded());
  });
  client.Handle<LogoutCountdownMessage>(
      *this, [this](auto& message) { OnLogoutCountdown(message.seconds); });

  if (savedLogins) {
    savedLogins->logins.ClearLegacyHashes();
    savedLogins->picked.Add(*this, [this](const SavedLogin& saved) {
      usernameInput->SetText(saved.username);
      passwordInput->SetText(saved.password);
    });
    savedLogins->removed.Add(*this, [this](const SavedLogin& saved) {
      // Clears a field only if it still holds the removed login; what the player has typed since
      // stays.
      if (usernameInput->GetText() == saved.username) usernameInput->SetText("");
      if (passwordInput->GetText() == saved.password) passwordInput->SetText("");
    });
  }
  if (rememberLoginToggle)
    rememberLoginToggle->changed.Add(*this, [this](bool isOn) {
      // Without a keyring the toggle goes back off and the player is told why.
      if (!isOn || !savedLogins || savedLogins->logins.hasKeyring()) return;
      rememberLoginToggle->SetOn(false);
      ShowStatus("This computer has no keyring to keep your password in.");
    });
  if (logoutButton) {
    logoutButton->clicked.Add(*this, [this] { RequestLogout(); });
    logoutButton->GetObject().SetActive(false);
  }
  // A press that waits would send what stands there by then, even half a password.
  if (loginPanel)
    for (InputField* field : loginPanel->GetAllBelow<InputField>(true))
      field->changed.Add(*this, [this](auto&) {
        // Even an empty status does the work here: ShowStatus stops the countdown, and with it the
        // press that was waiting.
        if (cooldownNotice.IsRunning()) ShowStatus("");
      });
  LoginLanguageSelector::EnsureExists();
  ShowLoginUI();
}

void LoginManager::ShowStatus(std::string_view text) {
  // A running countdown would overwrite the new status in the next frame.
  cooldownNotice.Stop();
  if (statusText) LocalizationManager::Show(*statusText, text);
}

void LoginManager::ShowLoginUI() {
  GameKeybinds::Get().ApplyFrameRate();
  PingDisplayUI::SetVisibleWhenInGame(false);
  if (loadingScreen) loadingScreen->Hide();
  if (loginPanel) loginPanel->SetActive(true);
  if (savedLogins) savedLogins->Refresh();
}

void LoginManager::HideLoginUI() {
  if (loginPanel) loginPanel->SetActive(false);
}

void LoginManager::SetAuthButtonsInteractable(bool interactable) {
  if (!loginPanel) return;
  for (Button* button : loginPanel->GetAllBelow<Button>(true)) button->interactable = interactable;
}

void LoginManager::Login() {
  // A kind is set from Begin to EndAttempt, so this admits one attempt at a time, whether login or
  // registration.
  if (attempt.kind) return ShowStatus("Please wait...");
  const std::string& username = usernameInput->GetText();
  const std::string& password = passwordInput->GetText();
  if (username.empty() || password.empty()) return ShowStatus("Enter username and password!");
  // Comes after the checks of the input, so that an empty form doesn't use up the cooldown.
  if (!TryConsumeAuthAttempt(&LoginManager::Login)) return;

  const bool isRemembered = rememberLoginToggle && rememberLoginToggle->IsOn();
  if (isRemembered && savedLogins) savedLogins->logins.Remember(username, password);
  // The attempt holds copies. The nonce is answered with these, whatever the fields contain by
  // then.
  Begin({Attempt::LoggingIn, username, password, "", isRemembered});
}

void LoginManager::FollowRename(const std::string& username) {
  // The exchange yields the old name, which is needed to find the saved login. The field changes
  // only if it still shows that name, in whatever case.
  const std::string before = std::exchange(lastLogin.username, username);
  if (EqualsIgnoreCase(usernameInput->GetText(), before)) usernameInput->SetText(username);
  if (savedLogins) savedLogins->logins.Rename(before, username, lastLogin.password);
}

void LoginManager::Register() {
  if (attempt.kind) return ShowStatus("Please wait...");
  const std::string& username = registerUsernameInput->GetText();
  const std::string& password = registerPasswordInput->GetText();
  const std::string email(Trim(registerEmailInput->GetText()));
  if (username.empty() || password.empty()) return ShowStatus("Enter username and password!");
  if (registerEmailInput->GetText().empty()) return ShowStatus("Enter email!");
  if (!IsValidEmail(email)) return ShowStatus("Email is not valid!");
  if (registerConfirmPasswordInput->GetText() != password)
    return ShowStatus("Passwords do not match!");
  if (TryConsumeAuthAttempt(&LoginManager::Register))
    Begin({Attempt::Registering, username, password, email});
}

// Spaces the attempts. A button that was pressed too early counts down and is pressed again then.
bool LoginManager::TryConsumeAuthAttempt(void (LoginManager::*pressed)()) {
  const double now = GetWorld().time;
  if (now < nextAuthAttemptAllowedAt) {
    // The latest press replaces a waiting one, so Register pressed after Login leaves just the
    // registration waiting.
    cooldownNotice.Stop();
    cooldownNotice = Start(WaitAndPress(pressed));
    return false;
  }
  // With a cooldown of 5 seconds, an attempt at 100 sets this to 105. A press at 103 is refused,
  // counts down 2 seconds and is then repeated.
  nextAuthAttemptAllowedAt = now + authAttemptCooldownSeconds;
  return true;
}

Routine LoginManager::WaitAndPress(void (LoginManager::*pressed)()) {
  // Reads the time limit anew in each frame, so a limit that is raised meanwhile lengthens the
  // wait. Rounding up shows 1.2 seconds as 2, and 0 is never shown.
  for (double left; (left = nextAuthAttemptAllowedAt - GetWorld().time) > 0;) {
    LocalizationManager::Show(*statusText, Concat("Please wait ", int(std::ceil(left)), "s..."));
    co_await NextFrame{};
  }
  (this->*pressed)();
}

void LoginManager::Begin(Attempt next) {
  attempt = std::move(next);
  // Kept apart because EndAttempt wipes "attempt", while FollowRename still needs the name and
  // password afterwards.
  if (attempt.kind == Attempt::LoggingIn) lastLogin = attempt;
  SetAuthButtonsInteractable(false);
  if (IsClientConnected()) return SendRequest();

  auto* network = GetWorld().FindFirst<NetworkManager>();
  if (!network) return Fail("NetworkManager not found!");
  ShowStatus("Connecting to server...");
  network->Connect();
}

void LoginManager::SendRequest() {
  NetClient& client = NetClient::Current();
  // Lets OnDisconnected tell a connection that closed after the request from one that never came
  // about.
  attempt.isSent = true;
  if (attempt.kind == Attempt::Registering) {
    client.Send(RegisterMessage{attempt.username, ComputeSHA256(attempt.password), attempt.email});
    ShowStatus("Registering...");
  } else if (attempt.kind == Attempt::LoggingIn) {
    client.Send(NonceRequestMessage{attempt.username});
    // The timer also marks that a nonce is expected: OnNonceResponse ignores one that arrives when
    // it isn't running, such as after the timeout.
    nonceTimeout =
        After(nonceResponseTimeout, [this] { Fail("Server busy. Try again in a few seconds."); });
    ShowStatus("Logging in...");
  }
}

void LoginManager::OnNonceResponse(const std::string& nonce) {
  if (!nonceTimeout.IsRunning()) return;
  nonceTimeout.Stop();
  NetClient::Current().Send(AnswerNonce(nonce, attempt.username, attempt.password));
}

void LoginManager::EndAttempt() {
  // Callers that need the name or password afterwards must copy the attempt first, as both
  // response handlers do.
  attempt = {};
  nonceTimeout.Stop();
  SetAuthButtonsInteractable(true);
}

void LoginManager::Fail(std::string_view status) {
  EndAttempt();
  ShowLoginUI();
  ShowStatus(status);
}

void LoginManager::OnLoginResponse(bool isAccepted, const std::string& text) {
  const Attempt answered = attempt;
  if (!isAccepted) {
    // A refusal starts the cooldown again from now, and the maximum keeps it from getting shorter.
    // With 5 seconds, an attempt at 100 that is refused at 102 allows the next at 107.
    nextAuthAttemptAllowedAt =
        std::max(nextAuthAttemptAllowedAt, GetWorld().time + authAttemptCooldownSeconds);
    // A refusal can also reach a player who is logged in; he leaves the world before the login
    // panel returns.
    if (isLoggedIn) LeaveWorld();
    return Fail(text);
  }
  // An acceptance that no login is waiting for changes nothing.
  if (answered.kind != Attempt::LoggingIn) return;
  EndAttempt();
  ShowStatus(text);
  if (answered.isRemembered && savedLogins)
    savedLogins->logins.Remember(answered.username, answered.password);
  isLoggedIn = true;
  isGameplayReady = hasEnteredWorld = false;
  // The name is replaced before the signal goes out, so listeners already see the new one. A
  // difference in case alone isn't a new player.
  if (!EqualsIgnoreCase(std::exchange(playerName, answered.username), answered.username))
    PlayerChanged()();
  isShipHidden = true;
  HideLoginUI();
  if (loadingScreen) loadingScreen->Show("Logging in user...");
}

void LoginManager::OnRegisterResponse(bool isAccepted, const std::string& text) {
  const Attempt answered = attempt;
  if (!isAccepted)
    nextAuthAttemptAllowedAt =
        std::max(nextAuthAttemptAllowedAt, GetWorld().time + authAttemptCooldownSeconds);
  // Used for success as well: it ends the attempt, shows the login panel and puts up the server's
  // text. The lines below then prepare the login with the new account, from the copy made above.
  Fail(text);
  if (!isAccepted) return;
  usernameInput->SetText(answered.username);
  passwordInput->SetText(answered.password);
  registerPasswordInput->SetText("");
  registerConfirmPasswordInput->SetText("");
  registerPanel->SetActive(false);
}

void LoginManager::OnDisconnected(const std::string& reason) {
  if (IsClientActive()) return;  // the player is already on the way to a new connection
  // A reason given by the server takes precedence over the usual text.
  const auto reasonOr = [&](const char* usual) { return reason.empty() ? usual : reason; };
  // Tested before isLoggedIn, so that a disconnection during the logout countdown counts as a
  // completed logout and not as a lost connection.
  if (isLogoutCountdownActive) {
    const char* note = isSentAway ? "You had been idle." : "";
    LeaveWorld();
    if (disconnectPanel)
      disconnectPanel->Show(
          "Logout complete.", note, [this] { LogInAgain(); }, [this] { GetWorld().Quit(); });
  } else if (isLoggedIn) {
    LeaveWorld();
    Fail(reasonOr("Unable to connect to server!"));
  } else if (attempt.kind) {
    // Without a countdown, a login or an attempt, a disconnection passes without a message.
    Fail(reasonOr(attempt.isSent
                      ? "Cannot login. Wrong game version or server closed the connection."
                      : "Unable to connect to server!"));
  }
}
