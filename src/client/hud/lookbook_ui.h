#pragma once
#include <string>

// The log of what happened to the player.
class LookbookUI {
 public:
  static void LogLoot(const std::string&) {}
  static void LogAnnouncement(const std::string&) {}
};
