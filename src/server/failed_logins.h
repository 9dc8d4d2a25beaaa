#pragma once
#include <string>
#include <unordered_map>

// Shuts out addresses from which somebody guesses passwords.
class FailedLogins {
 public:
  bool IsBlocked(const std::string& address, double now) const;
  void Count(const std::string& address, double now);  // a wrong name or password
  void Forget(const std::string& address) { addresses.erase(address); }

 private:
  struct Failures {
    int count = 0;
    double first, blockedUntil = 0;
  };
  std::unordered_map<std::string, Failures> addresses;
};
