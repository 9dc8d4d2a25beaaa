/*
 * Keeps a text field in step with the ship's name until the captain types, then sends what he
 * typed when he saves. While the server owes an answer the button is off and a timer runs; an
 * answer, the timer or the closing of the form ends this through StopWaiting.
 */
#include "client/menus/username_form.h"

#include "client/hud/reward_notification_ui.h"
#include "client/kit/element.h"
#include "client/kit/status_line.h"
#include "client/menus/ship_menu_ui.h"
#include "engine/text.h"
#include "engine/ui/input_field.h"
#include "net/net_identity.h"
#include "persistence/accounts.h"
#include "world/ship_identity.h"

static const Registered<UsernameForm> registered;

static constexpr double pauseBetweenTries = 1.5, longestWait = 8;

void UsernameForm::OnCreate() {
  const Element form(GetObject());
  input = form("UsernameInputRoot").Get<InputField>();
  status = form("UsernameStatus").Get<StatusLine>();
  input->changed.Add(*this, [this](auto&) { isTyped = true; });
  saveButton = form("SaveUsernameBtn").Click(*this, [this] { Save(); }).Get<Button>();
}

void UsernameForm::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  if (!player || isTyped || input->IsFocused()) return;
  const std::string& name = player->Get<ShipIdentity>()->playerName;
  if (input->GetText() != name) input->SetText(name, false);
}

void UsernameForm::OnDisable() {
  StopWaiting();
  isTyped = false;
}

void UsernameForm::Save() {
  const auto refuse = [this](const char* why) { status->Tell(why, Palette::red); };
  // Begins before the checks, so a try with a bad name also starts the pause.
  if (!saving.TryBegin(pauseBetweenTries))
    return refuse("Please wait a moment before trying again.");
  const NetIdentity* player = LocalPlayer();
  if (!player || ShipIdentity::PlayerIdOf(*player) <= 0) return;
  const std::string name(Trim(input->GetText()));
  if (!IsValidUsername(name)) return refuse("Username must be 3-20 (letters/numbers/_).");
  if (name == player->Get<ShipIdentity>()->playerName) {
    // Hands the field back to OnUpdate, which then writes the ship's name as it is, without spaces
    // typed around it.
    isTyped = false;
    return refuse("This is already your current username.");
  }
  saveButton->interactable = false;
  status->Tell("Saving username...", Palette::green);
  // The timer takes the same way as a refusal, so the button comes back even if the server stays
  // silent. isTyped stays true and the typed name is kept for another try.
  timeout = After(longestWait, [this] {
    OnAnswer(false, "No server response. Update server build and try again.");
  });
  player->Get<ShipMenuUI>()->CmdRequestUsernameChange(name);
}

void UsernameForm::StopWaiting() {
  timeout.Stop();
  if (saveButton) saveButton->interactable = true;
}

void UsernameForm::OnAnswer(bool isChanged, const std::string& text) {
  StopWaiting();
  if (isChanged) isTyped = false;
  // The answer may come after the form was closed; then it is told as a notification instead of in
  // the status line.
  if (IsRunning())
    status->Tell(text, isChanged ? Palette::green : Palette::red);
  else
    RewardNotificationUI::ShowLine(text);
}
