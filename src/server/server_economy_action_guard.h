#pragma once
#include <string>

// Keeps a player from spending the same money twice: while one request is checked, paid and stored,
// others of the same scope are refused. All that spends gold or pearls uses the scope "economy".
class ServerEconomyActionGuard {
 public:
  // False while another request is under way. One that never ends blocks for 15 seconds.
  static bool TryBegin(int playerId, const std::string& scope = "economy");
  static void End(int playerId, const std::string& scope = "economy");
};
