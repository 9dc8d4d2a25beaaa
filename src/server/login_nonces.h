#pragma once
#include <optional>
#include <string>
#include <unordered_map>

#include "net/transport.h"

// Random texts that a login must be computed from, so that nobody can repeat one that he overheard.
// Each serves one login of the connection that asked for it.
class LoginNonces {
 public:
  // Replaces the connection's last one. None if it has asked for that less than 3 seconds ago.
  std::optional<std::string> Issue(ConnectionId client, double now);

  struct Nonce {
    std::string text;
    bool isExpired;
  };
  std::optional<Nonce> Take(ConnectionId client, double now);
  void Forget(ConnectionId client) { issued.erase(client); }

 private:
  struct Issued {
    std::string text;  // empty once it has been taken
    double at;
  };
  std::unordered_map<ConnectionId, Issued> issued;
};
