#pragma once
#include <optional>
#include <string_view>

#include "engine/component.h"

class Button;
class Object;
class Text;
struct PlayerDeathMessage;

// Tells a sunk player who sank him and offers the way back. Much of the game takes no input while
// the player is dead.
class PlayerDeathUIManager : public Component {
 public:
  static bool IsDead();  // until the server grants a respawn
  static void ResetDeathState();

  void ForceDeathState();  // of a player who was dead when he logged in

  void Fields(FieldVisitor& field) override;
  void OnStart() override;

 private:
  void OnPlayerDeath(const PlayerDeathMessage& message);
  void OnRespawnResponse(bool isGranted, std::string_view text);
  void Show();
  void SetDeathMessage(std::string_view attacker, std::optional<int> attackerHpPercent);
  Routine UnlockRespawn();
  void SetRespawnLocked(bool isLocked);
  void Respawn();
  void QuitGame();

  Ref<Object> deathPanel;
  Ref<Button> respawnButton, quitGameButton;
  Ref<Text> statusText, deathMessageText;

  bool isDead = false;
  bool hasServerMessage = false;
  RoutineHandle respawnCooldown;
};
