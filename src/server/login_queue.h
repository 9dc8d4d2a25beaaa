#pragma once
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/cooldown.h"
#include "engine/ref.h"

class Connection;

// What a client sent to log in, and the nonce that it was computed from.
struct LoginRequest {
  Ref<Connection> client;
  std::string username, baseHash, challengeHash, nonce;
};

// The players on their way into the world. Few go at a time; the others wait and are told where
// they stand. An account, in whatever case its name is typed, and a connection have one login each.
class LoginQueue {
 public:
  bool HasLoginOf(const Connection& client) const;
  bool HasLoginAs(std::string_view username) const;

  void Add(LoginRequest request);
  // Whose turn it is, or none. The login is under way for as long as somebody keeps the request.
  std::shared_ptr<const LoginRequest> TakeNext();
  void TellPositions() const;

  size_t WaitingCount() const { return waiting.size(); }
  size_t CountUnderWay() const;

 private:
  bool HasAny(auto&& matches) const;

  std::deque<std::shared_ptr<const LoginRequest>> waiting;
  std::vector<std::weak_ptr<const LoginRequest>> underWay;
  Cooldown starting;
};
