/*
 * Defines guild roles and the data of guild requests and their answers: founding, searching,
 * applying, managing members and moving gold or pearls. Requests carry only ids, texts and
 * amounts, and some have no fields at all. The answers nest small entry types for members, log
 * lines, applications and search results, which can be compared with ==.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Guilds and their members.

// As they are stored and sent.
namespace GuildRole {
// The numbers 0 to 3 are in stored data, so a new role belongs at the end and none may be
// reordered. They are no ranking: Leader is 1 and CoLeader 2, so don't compare roles by size.
enum : int { Member, Leader, CoLeader, Diplomat };
// True for 1 and 2; members, diplomats and numbers outside the enum get false.
constexpr bool Manages(int role) { return role == Leader || role == CoLeader; }
}  // namespace GuildRole

constexpr int MaxGuildMembers = 75;

// In an answer, before the seconds until the player may join a guild again.
constexpr char GuildCooldownMessagePrefix[] = "LOC:GUILD_JOIN_COOLDOWN|";

struct GuildCreateMessage {
  std::optional<std::string> guildName, guildTag, description;
};
struct GuildSearchMessage {
  std::optional<std::string> searchName, searchTag;
};
struct GuildApplyMessage {
  int guildId = 0;
};
struct GuildAcceptMessage {
  int applicantPlayerId = 0;
};
struct GuildDeclineMessage {
  int applicantPlayerId = 0;
};
struct GuildKickMessage {
  int targetPlayerId = 0;
};
struct GuildLeaveMessage {};
struct GuildInfoRequestMessage {};
struct GuildApplicationsRequestMessage {};
struct GuildDisbandMessage {};
struct GuildChangeRoleMessage {
  // The role is a plain int and can hold numbers that GuildRole doesn't name.
  int targetPlayerId = 0, newRole = 0;
};
struct GuildDonateMessage {
  int64_t amount = 0;  // gold
};
struct GuildDonatePearlsMessage {
  int64_t amount = 0;
};
struct GuildSendGoldMessage {  // out of the treasury
  int targetPlayerId = 0;
  int64_t amount = 0;
};

struct GuildCreateResponseMessage {
  bool success = false;
  std::optional<std::string> message;
};

struct GuildSearchEntry {
  int guildId = 0;
  std::optional<std::string> guildName, guildTag;
  int memberCount = 0;
  // The default comparison takes in every field, including ones added later, and treats two absent
  // texts as equal.
  bool operator==(const GuildSearchEntry&) const = default;
};
struct GuildSearchResponseMessage {
  std::optional<std::vector<GuildSearchEntry>> results;
};

struct GuildApplyResponseMessage {
  bool success = false;
  std::optional<std::string> message;
};

struct GuildMemberEntry {
  int playerId = 0;
  std::optional<std::string> playerName;
  int role = 0;
  bool isOnline = false;
  // Since isOnline takes part, two member lists differ as soon as somebody comes or goes.
  bool operator==(const GuildMemberEntry&) const = default;
};
struct GuildLogEntry {
  int64_t createdAtUnix = 0;
  std::optional<std::string> text;
  bool operator==(const GuildLogEntry&) const = default;
};
struct GuildInfoResponseMessage {
  bool inGuild = false;  // if not, nothing else is set
  int guildId = 0;
  std::optional<std::string> guildName, guildTag, description;
  bool isLeader = false;
  int myRole = 0;
  int64_t treasury = 0, treasuryPearls = 0;
  int memberCount = 0, maxMembers = 0, onlineCount = 0, ownedIslandCount = 0;
  float marketDiscountPercent = 0, npcDamageBonusPercent = 0;
  std::optional<std::vector<GuildMemberEntry>> members;
  std::optional<std::vector<GuildLogEntry>> logEntries;
};

struct GuildApplicationEntry {
  int playerId = 0;
  std::optional<std::string> playerName;
  bool operator==(const GuildApplicationEntry&) const = default;
};
struct GuildApplicationsResponseMessage {
  std::optional<std::vector<GuildApplicationEntry>> applications;
};

struct GuildActionResponseMessage {
  bool success = false;
  std::optional<std::string> message;
};
struct GuildTagUpdateMessage {
  std::optional<std::string> guildTag;
};
