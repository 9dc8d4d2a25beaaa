#pragma once
#include <string>
#include <string_view>

// Passwords that a player asked to remember, in the system's keyring and nowhere else. Letter case
// of the user name does not matter. Without a keyring nothing is remembered. No call holds the
// caller for longer than a second, even while the keyring asks the player to unlock it.

std::string RecallPassword(std::string_view user);  // empty when none is known
void RememberPassword(std::string_view user, std::string_view password);
void ForgetPassword(std::string_view user);
