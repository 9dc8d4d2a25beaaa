#pragma once
#include <string>
#include <utility>
#include <vector>

#include "net/synced.h"

// Makes a computer ship the tower of a guild island: it has friends, and remembers which guild did
// it how much harm.
class GuildIslandTower : public NetComponent {
 public:
  Synced<std::string> islandId{this};
  Synced<std::string> ownerTag{this};  // empty: nobody's
  Synced<uint8_t> slot{this};

  // On the server.
  void ServerSetOwnership(int /*guildId*/, const std::string& /*tag*/, uint8_t /*slot*/) {}
  bool IsFriendlyPlayer(int /*playerId*/) const { return false; }
  void OnTowerDamaged(int /*playerId*/, int /*damage*/) {}
  void OnTowerKilledServer() {}

  // Adds its damage to that of the guilds; new ones go to the end, in the order of their first
  // hits.
  void GetAllDamage(std::vector<std::pair<int, int64_t>>& /*byGuild*/) const {}
  void ResetDamageTracking() {}
};
