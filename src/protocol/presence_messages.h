#pragma once
#include <cstdint>
#include <optional>
#include <string>

// Leaving, sinking and coming back.

struct LogoutRequestMessage {
  std::optional<std::string> username;
};
struct LogoutCancelMessage {};
struct LogoutCountdownMessage {
  int seconds = 0;  // left; -1 = the logout was cancelled
};

struct PlayerDeathMessage {
  std::optional<std::string> attackerName;
  bool hasAttackerHpPercent = false;
  int attackerHpPercent = 0;
};
struct RespawnRequestMessage {};
struct RespawnResponseMessage {
  bool success = false;
  std::optional<std::string> message;
};

struct ResyncRequestMessage {};  // the client stood still and has missed something

// Sends the sender's ship somewhere near.
struct ThinBotMoveMessage {
  float offsetX = 0, offsetY = 0;
  uint32_t seq = 0;
};
