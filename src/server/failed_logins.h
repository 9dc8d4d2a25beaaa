#pragma once
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// Shuts out addresses from which somebody guesses passwords.
class FailedLogins {
 public:
  bool IsBlocked(const std::string& address, double now) const;
  // A wrong name or password.
  void Count(const std::string& address, const std::string& username, double now);
  // After a login. Who has an account of his own doesn't hide by it that he guesses at others.
  void Forget(const std::string& address, std::string_view username);

 private:
  struct Failures {
    std::vector<std::string> usernames;  // one for each
    double first, blockedUntil = 0;
  };
  std::unordered_map<std::string, Failures> addresses;
};
