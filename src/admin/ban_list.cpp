/*
 * Stores bans as rows of one table and answers questions about them with queries whose results
 * come back later. A call finds the world's BanSystem, hands DatabaseManager::Ask one function
 * that works on the connection and one that takes its result, and passes that on to the caller's
 * callback. An empty result means that the query failed; the caller hears unknown, or false for an
 * unban. Bans and unbans also name the pool `changes`, so they run one after another.
 */
#include "admin/ban_list.h"

#include "admin/suspicious_activity_logger.h"
#include "engine/clock.h"
#include "engine/log.h"
#include "engine/text.h"
#include "engine/world.h"
#include "persistence/database.h"
#include "persistence/database_manager.h"

static const Registered<BanSystem> registered;

void BanSystem::OnCreate() {
  database = GetWorld().FindFirst<DatabaseManager>();
  if (!database) return LogError("BanSystem: DatabaseManager not found!");
  if (database->ConnectionString().empty()) return;  // the database has complained about it
  try {
    DatabaseConnection db(database->ConnectionString());
    db.Execute(
        "CREATE TABLE IF NOT EXISTS bans (id INT AUTO_INCREMENT PRIMARY KEY, username VARCHAR(32) "
        "NOT NULL, reason TEXT NOT NULL, banned_at DATETIME NOT NULL, expires_at DATETIME DEFAULT "
        "NULL, banned_by VARCHAR(32) NOT NULL, INDEX idx_username (username), INDEX idx_expires "
        "(expires_at))");
    try {
      db.Execute(
          "ALTER TABLE bans ADD INDEX idx_user_exp_banned (username, expires_at, banned_at)");
    } catch (const DatabaseError& error) {
      // From the second start on the index is already there, so this one error is the normal case;
      // the outer catch reports the others.
      if (error.number != DatabaseError::IndexExists) throw;
    }
    Log("BanSystem: Ban table verified.");
  } catch (const std::exception& error) {
    LogError("BanSystem: Failed to create ban table: ", error.what());
  }
}

BanSystem* BanSystem::WithDatabase() {
  auto* bans = World::Current().FindFirst<BanSystem>();
  return bans && bans->database && !bans->database->ConnectionString().empty() ? bans : nullptr;
}

std::string BanSystem::DurationText(int durationDays) {
  return durationDays > 0 ? Concat(durationDays, " days") : "PERMANENT";
}

std::string BanSystem::BanCheckResult::Text() const {
  const std::string why = ". Reason: " + AsWritten(reason);
  if (!expiresAt) return "You are permanently banned" + why;
  // The stored time has no zone, and formatting it as UTC adds no offset, so the player reads the
  // same digits that the table holds.
  const int64_t end = expiresAt->time_since_epoch().count();
  return Concat("You are banned until ", FormatUtcTime(end, "%Y-%m-%d %H:%M"), why);
}

static BanSystem::BanCheckResult FindBan(DatabaseConnection& db, const std::string& username) {
  // A name can have several rows. The newest one still in force counts, and the id decides between
  // two of the same second. With a permanent ban from yesterday and one of 2 days from today, the
  // shorter is found until it ends, then the permanent one again.
  const auto ban = db.SelectRow(
      "SELECT reason, expires_at FROM bans WHERE username=@u AND "
      "(expires_at IS NULL OR expires_at > NOW()) ORDER BY banned_at DESC, id DESC LIMIT 1",
      {{"u", username}});
  // Neither flag is set: the list was read and the name is free.
  if (!ban) return {};
  BanSystem::BanCheckResult result{false, true, ban->Get<std::string>("reason"), {}};
  if (!ban->IsNull("expires_at"))
    result.expiresAt = ban->Get<std::chrono::local_seconds>("expires_at");
  return result;
}

void BanSystem::IsBannedAsync(const std::string& username,
                              std::function<void(BanCheckResult)> callback) {
  BanSystem* bans = WithDatabase();
  if (!bans) return callback({.isUnknown = true});
  bans->database->Ask(
      "BanSystem.IsBannedAsync BG: ",
      [username](DatabaseConnection& db) { return FindBan(db, username); },
      [callback = std::move(callback)](std::optional<BanCheckResult> result) {
        callback(result.value_or(BanCheckResult{.isUnknown = true}));
      });
}

void BanSystem::BanPlayer(const std::string& username, const std::string& reason, int durationDays,
                          const std::string& bannedBy,
                          std::function<void(BanCheckResult)> callback) {
  BanSystem* bans = WithDatabase();
  if (!bans) return callback({.isUnknown = true});
  bans->database->Ask(
      "BanSystem.BanPlayer: ",
      [=](DatabaseConnection& db) {
        // Without a number of days the end is NULL: the ban is for good.
        db.Execute(
            "INSERT INTO bans (username, reason, banned_at, expires_at, banned_by) "
            "VALUES (@u, @r, NOW(), NOW() + INTERVAL @days DAY, @b)",
            {{"u", username},
             {"r", reason},
             {"days", durationDays > 0 ? std::optional(durationDays) : std::nullopt},
             {"b", bannedBy}});
        // Read back over the same connection, so the caller gets the end as the database worked it
        // out.
        return FindBan(db, username);
      },
      [=](std::optional<BanCheckResult> ban) {
        if (ban) {
          const std::string duration = DurationText(durationDays);
          SuspiciousActivityLogger::LogBan(username, -1, reason, duration, bannedBy);
          Log("BanSystem: Banned ", username, " for ", duration, ". Reason: ", reason);
        }
        callback(ban.value_or(BanCheckResult{.isUnknown = true}));
      },
      bans->changes);
}

void BanSystem::UnbanPlayer(const std::string& username, const std::string& unbannedBy,
                            std::function<void(bool)> callback) {
  BanSystem* bans = WithDatabase();
  if (!bans) return callback(false);
  bans->database->Ask(
      "BanSystem.UnbanPlayer: ",
      [username](DatabaseConnection& db) {
        // Takes every row of the name, ended ones too; an older ban left behind could still be in
        // force.
        return db.Execute("DELETE FROM bans WHERE username=@u", {{"u", username}});
      },
      [=](std::optional<int64_t> removed) {
        // An empty optional compares as less than any number, so a failed query is not logged as
        // an unban, nor is a name without rows.
        if (removed > 0) {
          SuspiciousActivityLogger::LogUnban(username, unbannedBy);
          Log("BanSystem: Unbanned ", username, " by ", unbannedBy);
        }
        // True also when there was no row to delete, since the name is not banned either way.
        callback(removed.has_value());
      },
      bans->changes);
}
