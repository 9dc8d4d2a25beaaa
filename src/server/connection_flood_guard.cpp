/*
 * Counts connections and registrations for each address within a window that begins with its first
 * attempt, and refuses those above the limit. Both kinds share the window but not the count. The
 * number of known addresses is bounded too: when there is no room, new ones are refused while
 * known ones are still counted.
 */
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
  return Admits(address, now, &Tracker::connections);
}
bool ConnectionFloodGuard::AdmitsRegistration(const std::string& address, double now) {
  return Admits(address, now, &Tracker::registrations);
}

bool ConnectionFloodGuard::Admits(const std::string& address, double now, int Tracker::*visits) {
  // An empty address can't be told from others, so it is admitted uncounted.
  if (address.empty() || (bypassFloodForWhitelistedIps && IsWhitelisted(address))) return true;
  if (!trackers.contains(address) && !MakeRoom(now)) {
    if (complaint.TryBegin(1))
      LogWarning("IP tracker saturated (", maxTrackedIps, "); refusing new connection from ",
                 address);
    return false;
  }
  Tracker& tracker = trackers.try_emplace(address, Tracker{now}).first->second;
  // A new window clears both counts. With 8 attempts in 30 seconds the ninth is refused, and so
  // are all later ones until 30 seconds after the first.
  if (now - tracker.windowStart >= floodWindowSeconds) tracker = {now};
  const int count = ++(tracker.*visits);
  if (count <= maxConnectionsPerIpPerWindow) return true;
  // One pause serves all addresses and both kinds, so the log gets at most one line a second
  // however many are refused.
  if (!complaint.TryBegin(1)) return false;

  const bool isConnecting = visits == &Tracker::connections;
  if (isConnecting)
    SuspiciousActivityLogger::LogConnectionFlood(address, count, maxConnectionsPerIpPerWindow);
  LogWarning(isConnecting ? "CONNECTION" : "REGISTRATION", " FLOOD BLOCKED: ", address, " (", count,
             " attempts in ", floodWindowSeconds, "s)");
  return false;
}

bool ConnectionFloodGuard::IsWhitelisted(const std::string& address) const {
  return std::any_of(floodBypassIpWhitelist.begin(), floodBypassIpWhitelist.end(),
                     [&](auto& entry) { return EqualsIgnoreCase(Trim(entry), address); });
}

// Those who flooded stay known for as long as there is room.
void ConnectionFloodGuard::CleanUp(double now) {
  std::erase_if(trackers, [&](auto& entry) {
    // With a window of 30 seconds an address goes after more than 60, unless it had too many
    // connections. Too many registrations alone don't keep it.
    return now - entry.second.windowStart > 2 * floodWindowSeconds &&
           entry.second.connections <= maxConnectionsPerIpPerWindow;
  });
}

bool ConnectionFloodGuard::MakeRoom(double now) {
  const auto isFull = [&] { return int(trackers.size()) >= maxTrackedIps; };
  if (isFull()) CleanUp(now);
  // If that made too little room, those who flooded go too once their window is over. Running
  // windows are kept, or their addresses could start counting anew.
  if (isFull())
    std::erase_if(trackers,
                  [&](auto& entry) { return now - entry.second.windowStart > floodWindowSeconds; });
  return !isFull();
}
