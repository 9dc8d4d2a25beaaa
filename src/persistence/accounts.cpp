/*
 * Checks names, addresses and password hashes, and logs in, registers and renames accounts. Login
 * and registration open their own connection and turn exceptions into an error text; a rename
 * works on the caller's connection and passes on database errors other than a duplicate key. A
 * login with an older credential stores an Argon2 hash in its place. Registration and rename first
 * look whether a name is free, yet also handle the duplicate key, since another connection can
 * come in between.
 */
#include "persistence/accounts.h"

#include <algorithm>
#include <chrono>

#include "engine/clock.h"
#include "engine/digest.h"
#include "engine/text.h"
#include "persistence/password_hash.h"
#include "persistence/player_state.h"
#include "persistence/table_rows.h"

namespace {

bool IsLetterOrDigit(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
}

// TakeCharacter shortens the text by what it reads, which ends the loop. A correctly encoded
// U+FFFD is refused along with broken bytes.
bool IsUtf8(std::string_view text) {
  constexpr char32_t broken = 0xFFFD;  // itself no letter of an address
  while (!text.empty())
    if (TakeCharacter(text) == broken) return false;
  return true;
}

// Words of the allowed characters with single dots between them.
bool IsDotted(std::string_view text, std::string_view symbols) {
  if (text.empty() || text.front() == '.' || text.back() == '.') return false;
  if (text.find("..") != text.npos) return false;
  return std::all_of(text.begin(), text.end(), [&](char c) {
    // Bytes from 0x80 on belong to longer UTF-8 characters, so letters of other scripts pass;
    // IsValidEmail has checked their encoding before. The cast matters where char is signed.
    return IsLetterOrDigit(c) || c == '.' || uint8_t(c) >= 0x80 || symbols.find(c) != symbols.npos;
  });
}

// Lets the callers work with tables that lack a newer column.
bool ColumnExists(DatabaseConnection& db, const char* column) {
  return db.SelectValue<int>(
             "SELECT COUNT(*) FROM information_schema.COLUMNS WHERE TABLE_SCHEMA=DATABASE() AND "
             "TABLE_NAME='accounts' AND COLUMN_NAME=@column",
             {{"column", column}}) > 0;
}

// One account after the other is made, so that two with the same e-mail address cannot both find it
// free. No index could refuse the second: the addresses of old accounts may stand twice.
class RegistrationLock {
 public:
  explicit RegistrationLock(DatabaseConnection& db) : db(db) {
    // GET_LOCK waits up to 10 seconds and gives 1 once the lock is held. A timeout gives 0 and an
    // error NULL, which arrives as an empty optional; both differ from 1 and throw. Lock names
    // hold for the whole server, hence the database's name in it, and may have 64 characters at
    // most.
    if (db.SelectValue<int>("SELECT GET_LOCK(LEFT(CONCAT('registration ', DATABASE()), 64), 10)") !=
        1)
      throw std::runtime_error("other registrations take too long");
  }
  ~RegistrationLock() {
    try {
      // The lock belongs to the connection, not to the transaction, so a commit or rollback does
      // not free it.
      db.Execute("SELECT RELEASE_LOCK(LEFT(CONCAT('registration ', DATABASE()), 64))");
    } catch (const DatabaseError&) {  // it has ended with the line to the database
    }
  }

 private:
  DatabaseConnection& db;
};

std::string DayMonthYearOf(std::chrono::local_seconds time) {
  // Cuts off the time of day. Day 7 of month 3 in year 812 gives "07/03/0812".
  const std::chrono::year_month_day day(std::chrono::floor<std::chrono::days>(time));
  return Concat(FormatPadded(unsigned(day.day()), 2), "/", FormatPadded(unsigned(day.month()), 2),
                "/", FormatPadded(int(day.year()), 4));
}

}  // namespace

bool IsValidUsername(std::string_view username) {
  constexpr std::string_view symbols = "_-.$+&!#";
  return username.size() >= 3 && username.size() <= 20 &&
         std::all_of(username.begin(), username.end(),
                     [&](char c) { return IsLetterOrDigit(c) || symbols.find(c) != symbols.npos; });
}

bool IsValidEmail(std::string_view email) {
  // The last @ divides the address. In "a@b@c" the front part is "a@b", which IsDotted refuses
  // because @ is not among its symbols. A domain needs no dot: "a@b" is valid.
  const auto at = email.rfind('@');
  return at != email.npos && IsUtf8(email) && Utf16Length(email) <= 255 &&
         IsDotted(email.substr(0, at), "!#$%&'*+-/=?^_`{|}~") &&
         IsDotted(email.substr(at + 1), "-");
}

bool IsValidOptionalEmail(std::string_view email) {
  return IsBlank(email) || IsValidEmail(Trim(email));
}

bool IsValidPasswordHash(std::string_view hash) {
  return hash.size() == 64 &&
         hash.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos;
}

LoginResult LoginWithNonce(const std::string& connectionString, const std::string& username,
                           const std::string& baseHash, const std::string& challengeHash,
                           const std::string& nonce) try {
  DatabaseConnection db(connectionString);
  const auto found = SelectExisting(db, "id, username, password, salt, password_argon2, created_at",
                                    "FROM accounts WHERE username=@u LIMIT 1", {{"u", username}});
  // The challenge has to be the SHA-256 of base hash and nonce in hexadecimal. An unknown name and
  // a wrong challenge give the same empty result, so the caller cannot tell them apart.
  if (found.empty() || !FixedTimeHexEquals(ToHex(Sha256(baseHash + nonce)), challengeHash))
    return {};
  const auto& account = found[0];

  const auto text = [&](const char* column) { return account.Get<std::string>(column, ""); };
  const auto argon2 = text("password_argon2"), legacy = text("password");
  const bool verified = VerifyArgon2Hash(baseHash, argon2);
  // The old password column counts only for a row without salt, where it has to equal the base
  // hash itself.
  if (!verified && (!text("salt").empty() || !FixedTimeHexEquals(legacy, baseHash))) return {};

  LoginResult result{true, account.Get<int>("id"), account.Get<std::string>("username")};
  if (!account.IsNull("created_at"))
    result.registrationDate = DayMonthYearOf(account.Get<std::chrono::local_seconds>("created_at"));

  // Anything but a fresh Argon2 hash with an empty old column is rewritten now, while the base
  // hash is at hand. Without the new column the login still succeeds and the row stays as it was.
  const bool isCurrent = verified && legacy.empty() && !Argon2NeedsRehash(argon2);
  if (!isCurrent && ColumnExists(db, "password_argon2"))
    db.Execute("UPDATE accounts SET password_argon2=@a, password='' WHERE id=@id",
               {{"a", ComputeArgon2Hash(baseHash)}, {"id", result.playerId}});
  return result;
} catch (const std::exception& error) {
  return {.playerId = 0, .error = error.what()};
}

RegisterResult RegisterAccount(const std::string& connectionString, const std::string& username,
                               const std::string& email, const std::string& baseHash) {
  RegisterResult result;
  try {
    DatabaseConnection db(connectionString);
    // The order of these three matters: they are destroyed in reverse, so the transaction has
    // ended before the lock is freed, and the next registration sees the committed row. An early
    // return rolls back.
    const RegistrationLock lock(db);
    DatabaseTransaction transaction(db);
    if (!ColumnExists(db, "password_argon2")) return {.error = "argon2_required"};
    if (db.SelectValue<int>("SELECT COUNT(1) FROM accounts WHERE username=@u", {{"u", username}}) >
        0)
      return {.error = "exists"};

    DatabaseParameters account{{"u", username}};
    const bool hasEmail = !IsBlank(email) && ColumnExists(db, "email");
    if (hasEmail) {
      account.push_back({"e", Trim(email)});
      if (db.SelectValue<int>("SELECT COUNT(1) FROM accounts WHERE email=@e", account) > 0)
        return {.error = "email_exists"};
    }
    // Hashing is slow by design, so it waits until name and address are known to be free.
    account.push_back({"a", ComputeArgon2Hash(baseHash)});

    db.Execute(hasEmail ? "INSERT INTO accounts (username, password, password_argon2, email) "
                          "VALUES (@u, '', @a, @e)"
                        : "INSERT INTO accounts (username, password, password_argon2) "
                          "VALUES (@u, '', @a)",
               account);
    // Read before the next INSERT, which could replace the id.
    result.playerId = int(db.LastInsertedId());
    CreateStartingPlayerDataIfMissing(db, result.playerId);
    transaction.Commit();
    result.success = true;
  } catch (const DatabaseError& error) {  // two may ask for one name at the same moment
    result.error = error.number == DatabaseError::DuplicateKey ? "exists" : error.what();
  } catch (const std::exception& error) {
    result.error = error.what();
  }
  return result;
}

// Returns the result's code, which is empty after a change.
static std::string Rename(DatabaseConnection& db, int playerId, int cooldownDays,
                          UsernameChangeResult& result) {
  // FOR UPDATE holds the row until the caller's transaction ends, so two renames of one account
  // cannot both pass the cooldown.
  const auto account = db.SelectRow(
      "SELECT username, username_changed_at FROM accounts WHERE id=@id LIMIT 1 FOR UPDATE",
      {{"id", playerId}});
  if (!account) return "not_found";
  result.oldUsername = account->Get<std::string>("username");
  // Stands before the cooldown, so asking for the present name succeeds at any time.
  if (result.oldUsername == result.newUsername) return "same";

  if (!account->IsNull("username_changed_at")) {  // stored as UTC, unlike created_at
    const auto changed = account->Get<std::chrono::local_seconds>("username_changed_at");
    // The wait is at least one day, even for 0 or less. With 7 days, a change at second 1000000
    // allows the next from second 1000000 + 604800 = 1604800 on, that second included.
    const auto allowed = changed + std::chrono::days(std::max(1, cooldownDays));
    const int64_t allowedUnix = allowed.time_since_epoch().count();
    if (UtcSeconds() < allowedUnix) {
      result.nextAllowedUnix = allowedUnix;
      return "cooldown";
    }
  }

  const DatabaseParameters change{{"u", result.newUsername}, {"id", playerId}};
  // Leaves out the own row, which could match if the column ignores case and only the case
  // changes.
  if (db.SelectValue<int>("SELECT COUNT(1) FROM accounts WHERE username=@u AND id<>@id", change) >
      0)
    return "exists";
  if (!db.Execute(
          "UPDATE accounts SET username=@u, username_changed_at=UTC_TIMESTAMP() WHERE id=@id",
          change))
    return "update_failed";
  return "";
}

UsernameChangeResult ChangeUsername(DatabaseConnection& db, int playerId,
                                    const std::string& newUsername, int cooldownDays) {
  UsernameChangeResult result{.newUsername = std::string(Trim(newUsername))};
  if (!IsValidUsername(result.newUsername)) {
    result.error = "invalid_username";
    return result;
  }
  try {
    result.error = Rename(db, playerId, cooldownDays, result);
  } catch (const DatabaseError& error) {  // two may ask for one name at the same moment
    if (error.number != DatabaseError::DuplicateKey) throw;
    result.error = "exists";
  }
  // After "same" the code stays in error although success is true, so callers should test success.
  result.success = result.error.empty() || result.error == "same";
  return result;
}

void CreateStartingPlayerDataIfMissing(DatabaseConnection& db, int playerId) {
  const PlayerState start;
  // IGNORE leaves an existing row of this player untouched.
  db.Execute(
      "INSERT IGNORE INTO player_data (player_id, gold, pearls, exp, hp, pirate_count, "
      "pirate_storage, player_level) VALUES (@id, @g, @p, 0, @h, 0, 0, 1)",
      {{"id", playerId}, {"g", start.gold}, {"p", start.pearls}, {"h", start.hp}});
}
