#include "server/connection_flood_guard.h"

#include <algorithm>

#include "admin/suspicious_activity_logger.h"
#include "engine/fields.h"
#include "engine/log.h"

void ConnectionFloodGuard::Fields(FieldVisitor& field) {
  field("maxConnectionsPerIpPerWindow", maxConnectionsPerIpPerWindow);
  field("floodWindowSeconds", floodWindowSeconds);
  field("maxTrackedIps", maxTrackedIps);
  field("bypassFloodForWhitelistedIps", bypassFloodForWhitelistedIps);
  field("floodBypassIpWhitelist", floodBypassIpWhitelist);
}

bool ConnectionFloodGuard::Admits(const std::string& address, double now) {
  if (address.empty() || (bypassFloodForWhitelistedIps && IsWhitelisted(address))) return true;
  if (!trackers.contains(address) && !MakeRoom(now)) {
    LogWarning("IP tracker saturated (", maxTrackedIps, "); refusing new connection from ",
               address);
    return false;
  }
  Tracker& tracker = trackers.try_emplace(address, Tracker{0, now}).first->second;
  if (now - tracker.windowStart >= floodWindowSeconds) tracker = {0, now};
  if (++tracker.count <= maxConnectionsPerIpPerWindow) return true;

  SuspiciousActivityLogger::LogConnectionFlood(address, tracker.count,
                                               maxConnectionsPerIpPerWindow);
  LogWarning("CONNECTION FLOOD BLOCKED: ", address, " (", tracker.count, " attempts in ",
             floodWindowSeconds, "s)");
  return false;
}

bool ConnectionFloodGuard::IsWhitelisted(const std::string& address) const {
  return std::any_of(floodBypassIpWhitelist.begin(), floodBypassIpWhitelist.end(),
                     [&](auto& entry) { return EqualsIgnoreCase(Trim(entry), address); });
}

// Those who flooded stay known for as long as there is room.
void ConnectionFloodGuard::CleanUp(double now) {
  std::erase_if(trackers, [&](auto& entry) {
    return now - entry.second.windowStart > 2 * floodWindowSeconds &&
           entry.second.count <= maxConnectionsPerIpPerWindow;
  });
}

bool ConnectionFloodGuard::MakeRoom(double now) {
  const auto isFull = [&] { return int(trackers.size()) >= maxTrackedIps; };
  if (isFull()) CleanUp(now);
  if (isFull())
    std::erase_if(trackers,
                  [&](auto& entry) { return now - entry.second.windowStart > floodWindowSeconds; });
  return !isFull();
}
