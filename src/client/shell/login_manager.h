#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/component.h"
#include "engine/cooldown.h"
#include "engine/signal.h"

class Button;
class InputField;
class LoadingScreen;
class LogoutDisconnectPanelUI;
class Object;
class SavedLoginList;
class Text;
class Toggle;
struct LoginMessage;

// The player's way into the world and out of it: logging in and registering, the loading screen,
// the logout countdown. It connects only when the player asks for something, and whatever goes
// wrong leads back to a usable login panel that says why.
class LoginManager : public Component {
 public:
  static bool IsGameplayReady();  // the world is open to the player
  static bool IsLoginLoadingScreenVisible();
  // Another account than the last one has logged in, which must not see what belonged to that.
  static Signal<>& PlayerChanged();
  static Object* FindInScene(std::string_view name);
  static std::string ComputeSHA256(std::string_view text);  // 64 lower-case hexadecimal digits
  // The login to send once the server has given a nonce for it.
  static LoginMessage AnswerNonce(const std::string& nonce, const std::string& username,
                                  const std::string& password);

  void Login();
  void Register();
  void HideLoginUI();
  // The account has a new name: what is remembered of the login follows.
  void FollowRename(const std::string& username);

  bool IsLogoutCountdownActive() const { return isLogoutCountdownActive; }
  void CancelLogout();  // if a countdown runs: players do it by acting

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  // What the player asked for and the server has not answered yet.
  struct Attempt {
    enum Kind { None, LoggingIn, Registering } kind = None;
    std::string username, password, email;
    bool isRemembered = false, isSent = false;
  };

  void ShowStatus(std::string_view text);
  void ShowLoginUI();
  void SetAuthButtonsInteractable(bool interactable);
  bool TryConsumeAuthAttempt(void (LoginManager::*pressed)());
  Routine WaitAndPress(void (LoginManager::*pressed)());
  void Begin(Attempt next);
  void SendRequest();
  void EndAttempt();
  void Fail(std::string_view status);
  void OnNonceResponse(const std::string& nonce);
  void OnLoginResponse(bool isAccepted, const std::string& text);
  void OnRegisterResponse(bool isAccepted, const std::string& text);
  void OnDisconnected(const std::string& reason);

  void OnLoadingProgress(float progress, const std::string& status);
  Routine EnterWhenLoaded();
  void EnterWorld();
  void OpenHud();
  Routine ArrangeHud();
  void RestoreSceneCanvases();
  void LeaveWorld();
  void HideLocalPlayerShip();
  void ShowLocalPlayerShip();

  void WatchConnection();
  void RequestLogout();
  void OnLogoutCountdown(int seconds);
  void ResetLogoutUI();
  void LogInAgain();

  Ref<Object> loginPanel, registerPanel;
  Ref<InputField> usernameInput, passwordInput;
  Ref<InputField> registerUsernameInput, registerEmailInput, registerPasswordInput,
      registerConfirmPasswordInput;
  Ref<Toggle> rememberLoginToggle;
  Ref<SavedLoginList> savedLogins;
  Ref<Text> statusText;
  Ref<LoadingScreen> loadingScreen;
  Ref<Button> logoutButton;
  float authAttemptCooldownSeconds = 4;

  Attempt attempt, lastLogin;
  std::string playerName;      // who has logged in last
  RoutineHandle nonceTimeout;  // runs while the server owes a nonce
  double nextAuthAttemptAllowedAt = 0;
  RoutineHandle cooldownNotice;

  bool isLoggedIn = false, isGameplayReady = false, hasEnteredWorld = false;
  bool isShipHidden = false;
  std::vector<Ref<Component>> hiddenParts;  // of the own ship
  RoutineHandle entering;

  bool isLogoutCountdownActive = false;
  bool isSentAway = false;  // the player did not ask for that countdown
  Cooldown askingToLeave, silenceNotice;
  Ref<LogoutDisconnectPanelUI> disconnectPanel;
};
