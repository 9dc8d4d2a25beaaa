/*
 * Shows the death panel and leads from there to a respawn or out of the game. Death arrives either
 * as a server message, which can name the attacker, or through ForceDeathState when a player
 * enters the world already dead. Both ways lead to Show, which starts the respawn lock anew. The
 * dead state ends when the server grants a respawn or when ResetDeathState is called from outside.
 */
#include "client/shell/player_death_ui_manager.h"

#include <algorithm>
#include <cmath>

#include "client/hud/lookbook_ui.h"
#include "client/shell/death_button_hover_scale.h"
#include "client/shell/localization_manager.h"
#include "client/shell/login_manager.h"
#include "client/view/camera_wasd_return_to_ship.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "engine/ui/canvas.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/record.h"
#include "protocol/presence_messages.h"

static const Registered<PlayerDeathUIManager> registered;

static constexpr double respawnCooldownSeconds = 3;
static constexpr size_t maxDeathSourceNameLength = 24;

// A name without tags and line breaks, and not too long.
static std::string FormatDeathSourceName(std::string_view name) {
  std::string plain;
  bool isInTag = false;
  for (char c : name) {
    // Everything from '<' to the next '>' is dropped, so "<b>Ann</b>" becomes "Ann". An unclosed
    // '<' drops the rest of the name, and a stray '>' vanishes too.
    if (c == '<') isInTag = true;
    if (!isInTag && c != '>') plain += c == '\r' || c == '\n' || c == '\t' ? ' ' : c;
    if (c == '>') isInTag = false;
  }
  plain = Trim(plain);
  if (Utf16Length(plain) <= maxDeathSourceNameLength) return plain;
  // The dots count towards the limit: a name of 30 units keeps at most 21 and ends up no longer
  // than 24.
  return Concat(CutToUtf16Length(plain, maxDeathSourceNameLength - 3), "...");
}

bool PlayerDeathUIManager::IsDead() {
  const auto* panel = World::Current().FindFirst<PlayerDeathUIManager>();
  return panel && panel->isDead;
}

void PlayerDeathUIManager::ResetDeathState() {
  auto* panel = World::Current().FindFirst<PlayerDeathUIManager>();
  if (!panel) return;
  // Forgetting the server message matters for the next death, which could otherwise show the
  // previous attacker through ForceDeathState.
  panel->isDead = panel->hasServerMessage = false;
  panel->deathPanel->SetActive(false);
}

void PlayerDeathUIManager::Fields(FieldVisitor& field) {
  field("deathPanel", deathPanel);
  field("respawnButton", respawnButton);
  field("quitGameButton", quitGameButton);
  field("statusText", statusText);
  field("deathMessageText", deathMessageText);
}

void PlayerDeathUIManager::OnStart() {
  NetClient& client = NetClient::Current();
  client.Handle<PlayerDeathMessage>(*this, [this](auto& message) { OnPlayerDeath(message); });
  client.Handle<RespawnResponseMessage>(*this, [this](auto& message) {
    OnRespawnResponse(message.success, message.message.value_or(""));
  });
  respawnButton->clicked.Add(*this, [this] { Respawn(); });
  quitGameButton->clicked.Add(*this, [this] { QuitGame(); });
  for (auto& button : {respawnButton, quitGameButton})
    button->GetObject().GetOrAdd<DeathButtonHoverScale>();
  deathPanel->SetActive(false);
}

void PlayerDeathUIManager::OnPlayerDeath(const PlayerDeathMessage& message) {
  const std::string attacker = message.attackerName.value_or("");
  SetDeathMessage(attacker, message.hasAttackerHpPercent ? std::optional(message.attackerHpPercent)
                                                         : std::nullopt);
  // Keeps a later ForceDeathState from replacing this text with the general one.
  hasServerMessage = true;
  Show();
  if (!attacker.empty())
    LookbookUI::LogLoot(
        Concat("You have been sunk by ", AsWritten(FormatDeathSourceName(attacker)), "!"));
}

void PlayerDeathUIManager::ForceDeathState() {
  if (!hasServerMessage) SetDeathMessage("", {});
  Show();
}

void PlayerDeathUIManager::Show() {
  isDead = true;
  // Behind the loading screen only the state is kept. LoginManager hides that screen and then
  // calls ForceDeathState, which brings the panel up.
  deathPanel->SetActive(!LoginManager::IsLoginLoadingScreenVisible());
  // A second Show restarts the wait, and stopping the old routine keeps two of them from writing
  // to the same text.
  respawnCooldown.Stop();
  respawnCooldown = Start(UnlockRespawn());
}

void PlayerDeathUIManager::SetDeathMessage(std::string_view attacker,
                                           std::optional<int> attackerHpPercent) {
  // Without a name the general sentence stands alone and the percentage is ignored. With one, an
  // attacker at 130 percent is reported as surviving with 100% HP.
  const auto T = LocalizationManager::T;
  const std::string name = FormatDeathSourceName(attacker);
  std::string tale = T("Your ship has been destroyed.");
  if (!name.empty()) {
    tale = Concat(AsWritten(name), " ", T("destroyed your ship"));
    if (attackerHpPercent)
      tale +=
          Concat("\n", T("and survived with"), " ", std::clamp(*attackerHpPercent, 0, 100), "% HP");
    tale += '.';
  }
  deathMessageText->SetText(Concat("<color=#FFFFFF>", tale, "</color>\n\n<b><color=#E8B95A>",
                                   T("You are in the Nimbus! Choose your fate:"), "</color></b>"));
}

Routine PlayerDeathUIManager::UnlockRespawn() {
  SetRespawnLocked(true);
  for (double end = GetWorld().time + respawnCooldownSeconds; GetWorld().time < end;) {
    // Rounded up, so 2.4 seconds left read as 3 and the count never shows 0 while the button is
    // locked.
    statusText->SetText(Concat(int(std::ceil(end - GetWorld().time))));
    co_await NextFrame{};
  }
  statusText->SetText("");
  SetRespawnLocked(false);
}

void PlayerDeathUIManager::SetRespawnLocked(bool isLocked) {
  respawnButton->interactable = !isLocked;
  auto& group = respawnButton->GetObject().GetOrAdd<CanvasGroup>();
  group.alpha = isLocked ? 0.35f : 1;
  // Besides being dimmed and not interactable, a locked button lets the pointer through.
  group.blocksPointer = !isLocked;
}

void PlayerDeathUIManager::Respawn() {
  // Checks the wait itself and not the look of the button, so an early call sends nothing.
  if (!isDead || !IsClientConnected() || respawnCooldown.IsRunning()) return;
  LocalizationManager::Show(*statusText, "Respawning...");
  NetClient::Current().Send(RespawnRequestMessage{});
}

void PlayerDeathUIManager::OnRespawnResponse(bool isGranted, std::string_view text) {
  // After a refusal the panel and the dead state remain, so the player can read the reason and ask
  // again.
  if (!isGranted) return LocalizationManager::Show(*statusText, text);
  ResetDeathState();
  if (auto* camera = GetWorld().FindFirst<CameraWASD_ReturnToShip>()) camera->OnRespawnSnap();
}

void PlayerDeathUIManager::QuitGame() {
  if (!IsClientConnected()) return;
  // Sent before Quit, so that the server is asked for the logout while the client still runs.
  NetClient::Current().Send(LogoutRequestMessage{});
  GetWorld().Quit();
}
