#pragma once
#include <optional>
#include <string>
#include <string_view>

// Passwords that a player asked to remember, in the system's keyring and nowhere else. Letter case
// of the user name does not matter. Without a keyring nothing is remembered. No call holds the
// caller for longer than a second, even while the keyring asks the player to unlock it.

bool HasKeyring();  // locked or not
// Empty when none is known; nothing when the keyring is locked, missing or does not answer in time.
std::optional<std::string> RecallPassword(std::string_view user);
void RememberPassword(std::string_view user, std::string_view password);
void ForgetPassword(std::string_view user);
