#include "server/failed_logins.h"

#include "admin/suspicious_activity_logger.h"

static constexpr int mostFailures = 10;
static constexpr double blockSeconds = 120, memory = 2 * blockSeconds;

bool FailedLogins::IsBlocked(const std::string& address, double now) const {
  const auto found = addresses.find(address);
  return found != addresses.end() && found->second.blockedUntil > now;
}

void FailedLogins::Count(const std::string& address, double now) {
  if (address.empty()) return;
  std::erase_if(addresses, [&](const auto& entry) {
    return now - entry.second.first > memory && entry.second.blockedUntil <= now;
  });
  Failures& failures = addresses.try_emplace(address, Failures{0, now}).first->second;
  if (++failures.count < mostFailures) return;
  failures.blockedUntil = now + blockSeconds;
  SuspiciousActivityLogger::LogBruteForce(address, failures.count);
}
