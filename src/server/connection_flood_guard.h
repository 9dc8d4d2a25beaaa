#pragma once
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/cooldown.h"

class FieldVisitor;

// Refuses addresses that connect or register too often. Every attempt within a window of time
// counts, so an address stays shut out until its window is over.
class ConnectionFloodGuard {
 public:
  int maxConnectionsPerIpPerWindow = 8;
  float floodWindowSeconds = 30;
  int maxTrackedIps = 50000;
  bool bypassFloodForWhitelistedIps = true;
  std::vector<std::string> floodBypassIpWhitelist{"127.0.0.1", "::1"};

  void Fields(FieldVisitor& field);

  bool Admits(const std::string& address, double now);
  // Counted apart from connections, within the same limit.
  bool AdmitsRegistration(const std::string& address, double now);
  // Forgets addresses that have been quiet for long.
  void CleanUp(double now);
  size_t TrackedCount() const { return trackers.size(); }

 private:
  struct Tracker {
    double windowStart = 0;
    int connections = 0, registrations = 0;
  };
  bool Admits(const std::string& address, double now, int Tracker::*visits);
  bool IsWhitelisted(const std::string& address) const;
  bool MakeRoom(double now);

  std::unordered_map<std::string, Tracker> trackers;
  Cooldown complaint;
};
