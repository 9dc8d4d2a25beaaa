#pragma once
#include <string>
#include <unordered_map>
#include <vector>

class FieldVisitor;

// Refuses addresses that connect too often. Every attempt within a window of time counts, so an
// address stays shut out until its window is over.
class ConnectionFloodGuard {
 public:
  int maxConnectionsPerIpPerWindow = 8;
  float floodWindowSeconds = 30;
  int maxTrackedIps = 50000;
  bool bypassFloodForWhitelistedIps = true;
  std::vector<std::string> floodBypassIpWhitelist{"127.0.0.1", "::1"};

  void Fields(FieldVisitor& field);

  bool Admits(const std::string& address, double now);
  // Forgets addresses that have been quiet for long.
  void CleanUp(double now);
  size_t TrackedCount() const { return trackers.size(); }

 private:
  struct Tracker {
    int count = 0;
    double windowStart = 0;
  };
  bool IsWhitelisted(const std::string& address) const;
  bool MakeRoom(double now);

  std::unordered_map<std::string, Tracker> trackers;
};
