#pragma once
#include <string>

#include "engine/component.h"

// The chat window.
class ChatUI : public Component {
 public:
  // A line that only this player sees: who sails that ship.
  static void ShowLocalPlayerInfoNotification(const std::string& /*guildTag*/,
                                              const std::string& /*playerName*/, int /*playerId*/) {
  }
};
