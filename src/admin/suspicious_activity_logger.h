#pragma once
#include <string>

// The daily log of what looks like an attack or a cheat.
class SuspiciousActivityLogger {
 public:
  static void LogConnectionFlood(const std::string&, int, int) {}
};
