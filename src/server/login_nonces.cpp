/*
 * Keeps the latest nonce of each connection, made of 32 secure random bytes written as hex.
 */
#include "server/login_nonces.h"

#include <array>
#include <utility>

#include "engine/digest.h"
#include "engine/random.h"

static constexpr double lifetime = 30, leastPause = 3;

std::optional<std::string> LoginNonces::Issue(ConnectionId client, double now) {
  const auto last = issued.find(client);
  if (last != issued.end() && now - last->second.at < leastPause) return {};
  std::array<uint8_t, 32> bytes;
  FillSecure(bytes);
  issued[client] = {ToHex(bytes), now};
  return issued[client].text;
}

std::optional<LoginNonces::Nonce> LoginNonces::Take(ConnectionId client, double now) {
  const auto last = issued.find(client);
  if (last == issued.end() || last->second.text.empty()) return {};
  // Only the text is emptied. The time stays, so Issue keeps its pause after a nonce is used. At
  // exactly 30 seconds it still counts.
  return Nonce{std::exchange(last->second.text, {}), now - last->second.at > lifetime};
}
