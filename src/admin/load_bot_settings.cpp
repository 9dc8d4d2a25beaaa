/*
 * Collects the settings of a load-test client. Fields ties each template entry to its member, and
 * ReadArguments then lays the command line over the result, so a flag beats the template and an
 * absent flag leaves it alone. The Read overloads do that for text, switches and numbers with
 * limits.
 */
#include "admin/load_bot_settings.h"

#include <algorithm>

#include "engine/arguments.h"
#include "engine/fields.h"
#include "engine/numbers.h"
#include "engine/text.h"

bool LoadBotSettings::AreAskedFor() { return HasArgument("-loadbot") || HasArgument("-botIndex"); }

// The names in quotes are the template's and often differ from the members'; renaming one cuts it
// off from the values stored under it. The username and the frame rate have no entry here.
void LoadBotSettings::Fields(FieldVisitor& field) {
  field("defaultServerAddress", serverAddress);
  field("defaultPort", port);
  field("defaultTransportMode", transportMode);
  field("defaultUserPrefix", userPrefix);
  field("defaultBotIndex", botIndex);
  field("defaultPassword", password);
  field("autoRegisterIfMissing", registersFirst);
  field("moveSendInterval", moveInterval);
  field("moveRadius", moveRadius);
  field("speedBoostTryInterval", speedBoostInterval);
  field("attackEnabled", attacks);
  field("attackTryInterval", attackInterval);
  field("attackSearchRange", attackRange);
  field("attackTargetRefreshInterval", targetSearchInterval);
}

namespace {
void Read(std::string_view flag, std::string& setting) {
  setting = ArgumentAfter(flag).value_or(setting);
}
// Any other word, or none, leaves the switch as it was.
void Read(std::string_view flag, bool& setting) {
  const auto value = ArgumentAfter(flag).value_or("");
  if (value == "1" || EqualsIgnoreCase(value, "true")) setting = true;
  if (value == "0" || EqualsIgnoreCase(value, "false")) setting = false;
}
template <class T>
void Read(std::string_view flag, T& setting, T least, T most) {
  // A number out of range is moved to the nearest limit, not refused: -targetFps 60 gives 30, and
  // -moveInterval 0.01 gives 0.08.
  if (const auto number = ParseNumber<T>(ArgumentAfter(flag).value_or("")))
    setting = std::clamp(*number, least, most);
}
}  // namespace

void LoadBotSettings::ReadArguments() {
  Read("-server", serverAddress);
  const int wanted = ParseNumber<int>(ArgumentAfter("-port").value_or("")).value_or(0);
  // Unlike the numbers below, a port out of range is dropped: 70000 keeps the port from the
  // template.
  if (wanted > 0 && wanted <= 65535) port = wanted;
  Read("-transport", transportMode);
  transportMode = IsBlank(transportMode) ? "auto" : ToLower(Trim(transportMode));

  Read("-userPrefix", userPrefix);
  Read("-botIndex", botIndex, 1, INT32_MAX);
  // Made after prefix and index have been read, since it is built from both, and before -username,
  // which replaces it whole.
  username = Concat(userPrefix, FormatPadded(botIndex, 4));
  Read("-username", username);
  Read("-password", password);
  Read("-autoRegister", registersFirst);

  Read("-attack", attacks);
  Read("-moveInterval", moveInterval, 0.08f, 2.0f);
  Read("-moveRadius", moveRadius, 3.0f, 60.0f);
  Read("-targetFps", framesPerSecond, 5, 30);
}
