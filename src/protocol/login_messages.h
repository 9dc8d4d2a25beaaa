#pragma once
#include <optional>
#include <string>

// From the first word of a client to the open world. Like all messages, these travel as their
// fields in this order, so both sides must know the same ones; a text or an array may be missing,
// which is not the same as empty.

struct NonceRequestMessage {
  std::optional<std::string> username;
};
struct NonceResponseMessage {
  std::optional<std::string> nonce;  // 64 hexadecimal digits, good for one login
};
struct LoginMessage {
  std::optional<std::string> username;
  std::optional<std::string> baseHash;       // SHA-256 of the password, in hexadecimal digits
  std::optional<std::string> challengeHash;  // SHA-256 of baseHash and the nonce behind it
  std::optional<std::string> clientVersion;
};
struct LoginResponseMessage {
  bool success = false;
  std::optional<std::string> message;  // for the player, in English
};

struct RegisterMessage {
  std::optional<std::string> username, baseHash, email;
};
struct RegisterResponseMessage {
  bool success = false;
  std::optional<std::string> message;
};

struct LoadingProgressMessage {
  float progress = 0;  // 0 to 1
  std::optional<std::string> status;
};
struct PlayerDataReadyMessage {};  // the world is complete, play may begin
