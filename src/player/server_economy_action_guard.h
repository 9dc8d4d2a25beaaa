#pragma once
#include <memory>
#include <string_view>

// Keeps a player from spending the same money twice: while one request is checked, paid and stored,
// others of the same scope are refused. All that spends gold or pearls uses the scope "economy".
//
//   const auto action = ServerEconomyActionGuard::TryBegin(playerId);
//   if (!action) return Refuse("Please wait for your current economy action to finish.");
//   database.InBackground(work, [action, ...](Result result) { ... });
//
// The action ends with the last copy, on whatever thread and in whatever way that goes.
class ServerEconomyActionGuard {
 public:
  // Reads as false while another request is under way. One that never ends blocks for 15 seconds.
  static ServerEconomyActionGuard TryBegin(int playerId, std::string_view scope = "economy");
  explicit operator bool() const { return bool(mark); }

 private:
  std::shared_ptr<const void> mark;
};
