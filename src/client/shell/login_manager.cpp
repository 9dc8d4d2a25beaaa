#include "client/shell/login_manager.h"

#include "client/hud/action_bar.h"
#include "engine/world.h"

static const Registered<LoginManager> registered;

void LoginManager::ShowJumpActionBar(std::string_view buttonLabel, std::string_view timerText,
                                     std::function<void()> onButtonClick) {
  if (!jumpBar)
    if (Object* bar = GetWorld().FindAny("dezidurjump")) jumpBar = bar->Get<ActionBar>();
  if (jumpBar && !waitingDisconnect)
    jumpBar->Show(buttonLabel, timerText, std::move(onButtonClick));
}

void LoginManager::HideJumpActionBar() {
  if (jumpBar) jumpBar->Hide();
}
