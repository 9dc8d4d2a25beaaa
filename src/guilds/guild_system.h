#pragma once
#include <string>

#include "engine/component.h"

// The players' guilds.
class GuildSystem : public Component {
 public:
  static int GetGuildId(int /*playerId*/) { return 0; }  // 0: in none
  static void AddGuildLogEntry(int /*guildId*/, const std::string& /*text*/) {}

  void LoadPlayerGuildTag(int) {}
};
