#pragma once
#include <string>

// Has the game's website send a new player a mail that proves his address. The environment names
// the website (WEBSITE_BASE_URL) and the secret that it knows the game by (INTERNAL_API_TOKEN);
// without them no mail is sent. Nobody waits for the outcome.
void SendVerifyEmailAfterGameRegister(int playerId, const std::string& username,
                                      const std::string& email);
