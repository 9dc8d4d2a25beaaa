/*
 * Checks length in bytes and each character against a fixed list; lower-case tags fail, so
 * GuildSystem::Create trims and capitalises before asking.
 */
#include "guilds/guild_names.h"

constexpr char tagLetters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-.$+&!#";
constexpr char nameLetters[] =
    "abcdefghijklmnopqrstuvwxyz ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-.$+&!#";

bool IsValidGuildName(std::string_view name) {
  return name.size() >= 2 && name.size() <= 10 && name.find_first_not_of(nameLetters) == name.npos;
}

bool IsValidGuildTag(std::string_view tag) {
  return tag.size() == 3 && tag.find_first_not_of(tagLetters) == tag.npos;
}
