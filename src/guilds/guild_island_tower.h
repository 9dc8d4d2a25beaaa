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
  Synced<uint8_t> slot{this};
  Synced<int> ownerGuildId{this};  // 0: nobody's
  Synced<std::string> ownerTag{this};

  // On the server.
  void ServerSetOwnership(int guildId, const std::string& tag,
                          uint8_t newSlot);  // names the ship after them
  bool IsFriendlyPlayer(int playerId) const;
  void OnTowerDamaged(int playerId, int damage);
  void OnTowerKilledServer();

  // Adds its damage to that of the guilds; new ones go to the end, in the order of their first
  // hits. Players without a guild count as guild 0.
  using GuildDamage = std::vector<std::pair<int, int64_t>>;
  void GetAllDamage(GuildDamage& byGuild) const;
  void ResetDamageTracking() { guildDamage.clear(); }

 private:
  GuildDamage guildDamage;
};
