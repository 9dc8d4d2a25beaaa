#pragma once
#include <optional>
#include <string>

// News that a player sees in passing.

struct PvpKillMessage {
  std::optional<std::string> victimName;
  int battlePoints = 0;
};
struct AdmiralSpawnAnnouncementMessage {
  std::optional<std::string> admiralName, mapId;
};
struct WebShopRewardMessage {
  std::optional<std::string> rewardType;  // "pearls", "flares" or "premium_days"
  int rewardAmount = 0;
  std::optional<std::string> sku;
};
