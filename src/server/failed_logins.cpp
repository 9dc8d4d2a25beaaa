/*
 * Keeps a list of the user names that failed for each address and blocks the address once the list
 * has ten. A login takes only its own name off that list. Old entries are cleared whenever a new
 * failure is counted, so no timer is needed.
 */
#include "server/failed_logins.h"

#include "admin/suspicious_activity_logger.h"
#include "engine/text.h"

static constexpr size_t mostFailures = 10;
static constexpr double blockSeconds = 120, memory = 2 * blockSeconds;

bool FailedLogins::IsBlocked(const std::string& address, double now) const {
  const auto found = addresses.find(address);
  return found != addresses.end() && found->second.blockedUntil > now;
}

void FailedLogins::Count(const std::string& address, const std::string& username, double now) {
  if (address.empty()) return;
  // An entry goes 240 seconds after its first failure, but not while its block lasts.
  std::erase_if(addresses, [&](const auto& entry) {
    return now - entry.second.first > memory && entry.second.blockedUntil <= now;
  });
  Failures& failures = addresses.try_emplace(address, Failures{{}, now}).first->second;
  failures.usernames.push_back(username);
  const size_t count = failures.usernames.size();
  if (count < mostFailures) return;
  // The names stay after the block, so one more failure blocks for another 120 seconds until the
  // entry is forgotten.
  failures.blockedUntil = now + blockSeconds;
  SuspiciousActivityLogger::LogBruteForce(address, int(count));
}

void FailedLogins::Forget(const std::string& address, std::string_view username) {
  const auto found = addresses.find(address);
  if (found == addresses.end()) return;
  // A block that has begun isn't lifted by this.
  std::erase_if(found->second.usernames,
                [&](const auto& failed) { return EqualsIgnoreCase(failed, username); });
}
