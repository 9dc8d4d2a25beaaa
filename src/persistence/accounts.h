#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// What an account may be called and made of. Client and server ask the same rules.
bool IsValidUsername(std::string_view username);  // 3 to 20 of A-Z a-z 0-9 _-.$+&!#
bool IsValidEmail(std::string_view email);
bool IsValidOptionalEmail(std::string_view email);  // blank, or valid once trimmed
bool IsValidPasswordHash(std::string_view hash);    // 64 hexadecimal digits

struct LoginResult {
  bool success = false;
  int playerId = -1;             // 0 after an error
  std::string username;          // as registered: from here on the player's name, however typed
  std::string registrationDate;  // dd/MM/yyyy, as stored
  std::string error;             // empty unless the check itself failed
};

struct RegisterResult {
  bool success = false;
  int playerId = 0;
  std::string error;  // "exists", "email_exists", "argon2_required" or an error's message
};

struct UsernameChangeResult {
  bool success = false;
  // "invalid_username", "not_found", "same" (a success), "cooldown", "exists" or "update_failed"
  std::string error;
  std::string oldUsername, newUsername;
  int64_t nextAllowedUnix = 0;  // with "cooldown"
};

// The account operations. They take their time, so they run off the main thread; DatabaseManager
// offers them to the game. None throws, unless it says so.

// Accepts a base hash that fits the account, if the challenge was made from it and this nonce. A
// credential of an older form is replaced on the way.
LoginResult LoginWithNonce(const std::string& connectionString, const std::string& username,
                           const std::string& baseHash, const std::string& challengeHash,
                           const std::string& nonce);

// Creates the account together with the player's starting row.
RegisterResult RegisterAccount(const std::string& connectionString, const std::string& username,
                               const std::string& email, const std::string& baseHash);

class DatabaseConnection;
// Part of a transaction, and throws what the database does.
UsernameChangeResult ChangeUsername(DatabaseConnection& db, int playerId,
                                    const std::string& newUsername, int cooldownDays);
void CreateStartingPlayerDataIfMissing(DatabaseConnection& db, int playerId);
