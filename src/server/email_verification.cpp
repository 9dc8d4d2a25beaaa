/*
 * Posts the new player's id, name and address as JSON to the website and returns at once; the
 * outcome only reaches the log. The settings are read from the environment at each call.
 */
#include "server/email_verification.h"

#include <cstdlib>
#include <nlohmann/json.hpp>

#include "engine/log.h"
#include "engine/web_request.h"

// A variable that isn't set counts as empty, like one of blanks only.
static std::string Setting(const char* name) {
  const char* value = std::getenv(name);
  return std::string(Trim(value ? value : ""));
}

void SendVerifyEmailAfterGameRegister(int playerId, const std::string& username,
                                      const std::string& email) {
  if (playerId <= 0 || IsBlank(email)) return;
  std::string website = Setting("WEBSITE_BASE_URL");
  const std::string token = Setting("INTERNAL_API_TOKEN");
  if (website.empty() || token.empty())
    return LogWarning(
        "[EmailVerify] Website internal API is not configured; verification email was not sent.");

  // The path below begins with a slash of its own. A setting of nothing but slashes ends up empty
  // here.
  website.erase(website.find_last_not_of('/') + 1);
  const nlohmann::ordered_json body{
      {"player_id", playerId}, {"username", username}, {"email", Trim(email)}};
  PostJson({website + "/api/internal/send_verify_email.php",
            body.dump(),
            {"Authorization: Bearer " + token, "X-Internal-Token: " + token}},
           [](const std::string& error) {
             // An empty error means success.
             if (!error.empty())
               LogWarning("[EmailVerify] Failed to send verification email: ", error);
           });
}
