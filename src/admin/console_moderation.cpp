/*
 * Removes players from the server, bans and unbans them, and adjusts the anti-cheat limits while
 * it runs. Kicks act at once by closing the connection. Bans and unbans are handed to BanSystem
 * with a callback that reports the outcome, so nothing is announced before the result is known.
 * The limits are plain fields of the world's AntiCheatSystem, which Rules() finds for each command
 * that changes them.
 */
#include "admin/admin_console.h"
#include "admin/anti_cheat_system.h"
#include "admin/ban_list.h"
#include "admin/console_commands.h"
#include "admin/suspicious_activity_logger.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "world/ship_identity.h"

void KickPlayer(const Words& words) {
  Connection* player = DedicatedServerConsole::FindPlayerConnection(words[1]);
  if (!player) return Log("Player not found: ", words[1]);
  const auto& ship = *player->Player()->Get<ShipIdentity>();
  // Recorded before the connection is closed, while the ship and its identity can still be read.
  // After Close only the typed name is used.
  SuspiciousActivityLogger::LogKick(ship.playerName, ship.playerId, "Console admin kick");
  player->Close(AntiCheatSystem::Kicked);
  Log("KICKED: ", words[1]);
}

// Takes in every connection, including those without a ship, and writes no kick record for them,
// unlike KickPlayer.
void KickAll(const Words&) {
  std::vector<Connection*> players;  // closing one takes it from the server's list
  NetServer::Current().ForEachConnection([&](Connection& player) { players.push_back(&player); });
  for (Connection* player : players) player->Close(AntiCheatSystem::Kicked);
  Log("KICKED ALL: ", players.size(), " players disconnected.");
}

void BanPlayer(const Words& words) {
  const std::string& name = words[1];
  // A word that is no number counts as 0 days.
  const int days = ParseNumber<int>(words[2]).value_or(0);
  // The line was split into words, so the reason is put together again from the fourth word on,
  // with single spaces between them.
  std::string reason = words[3];
  for (size_t i = 4; i < words.size(); ++i) reason += ' ' + words[i];

  // The callback may run after this function has returned, so it holds its own copies of the name,
  // days and reason. It looks the player up only then, because a connection found earlier might be
  // gone. The player is disconnected even if the ban failed, but is then given the kick text
  // instead of the ban's.
  BanSystem::BanPlayer(name, reason, days, "ConsoleAdmin", [=](const auto& ban) {
    if (Connection* player = DedicatedServerConsole::FindPlayerConnection(name))
      player->Close(ban.isBanned ? ban.Text() : AntiCheatSystem::Kicked);
    if (ban.isBanned)
      Log("BANNED: ", name, " for ", BanSystem::DurationText(days), ". Reason: ", reason);
    else
      LogError("BAN FAILED: ", name, " can still log in.");
  });
}

void UnbanPlayer(const Words& words) {
  // The name is copied into the callback, which may outlive the words of the line.
  BanSystem::UnbanPlayer(words[1], "ConsoleAdmin", [name = words[1]](bool worked) {
    if (worked)
      Log("UNBANNED: ", name);
    else
      LogError("UNBAN FAILED: ", name, " is as banned as before.");
  });
}

// Reports a missing system itself, so callers just stop on null.
static AntiCheatSystem* Rules() {
  auto* rules = World::Current().FindFirst<AntiCheatSystem>();
  if (!rules) Log("AntiCheatSystem not found!");
  return rules;
}

void ToggleAutoKick(const Words&) {
  AntiCheatSystem* rules = Rules();
  if (!rules) return;
  rules->autoKickEnabled = !rules->autoKickEnabled;
  Log("Auto-Kick: ", rules->autoKickEnabled ? "ON" : "OFF");
}

// Below 0 even a player who does nothing would break a rule.
static constexpr char belowZero[] = "It can't be below 0.";

// Three outcomes: a negative number is refused with a message, text that is no number changes
// nothing, and the rest, 0 included, takes effect at once.
void SetMaxSpeed(const Words& words) {
  const auto value = ParseNumber<float>(words[1]);
  if (value && *value < 0) return Log(belowZero);
  if (AntiCheatSystem* rules = value ? Rules() : nullptr) {
    rules->maxSpeedCellsPerSecond = *value;
    Log("Max Speed set to: ", FormatAtMost(*value, 3), " cells/s");
  }
}

void SetMaxGold(const Words& words) {
  const auto value = ParseNumber<int>(words[1]);
  if (value && *value < 0) return Log(belowZero);
  if (AntiCheatSystem* rules = value ? Rules() : nullptr) {
    rules->maxGoldPerSecond = *value;
    Log("Max Gold/Second set to: ", *value);
  }
}
