#pragma once
#include <functional>
#include <string_view>

#include "engine/component.h"
#include "net/network.h"

class ActionBar;

// The login screen, and the bars at the top of the view while playing.
class LoginManager : public Component {
 public:
  static bool IsGameplayReady() { return IsClientReady(); }
  static bool IsLoginLoadingScreenVisible() { return false; }

  bool waitingDisconnect = false;  // a logout countdown runs

  void ShowJumpActionBar(std::string_view buttonLabel, std::string_view timerText,
                         std::function<void()> onButtonClick);
  void HideJumpActionBar();
  void HideLoginUI() {}
  void CancelLogout() {}  // if a countdown runs

 private:
  Ref<ActionBar> jumpBar;
};
