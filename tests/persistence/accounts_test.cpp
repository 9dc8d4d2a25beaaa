/*
 * Checks registration, login, password storage and renaming, mostly against a test database. The
 * rules for names and addresses and the password hashes are tested first, without one. The account
 * tests then register players or insert rows as older accounts had them, log in with a hash and a
 * nonce, and read the stored columns back. Global settings and the shifted clock are put back by
 * the test that changes them.
 */
#include "persistence/accounts.h"

#include <argon2.h>

#include <future>
#include <regex>

#include "engine/clock.h"
#include "engine/digest.h"
#include "engine/text.h"
#include "persistence/password_hash.h"
#include "persistence/schema.h"
#include "persistence/test_database.h"

// Accounts are given this hexadecimal digest where a password would stand, so its letter case
// matters wherever it is hashed again.
static const std::string baseHash = ToHex(Sha256("correct horse"));

TEST(AccountRules, NamesAndAddresses) {
  // Three characters are enough and two are not; 19 pass and 21 are too many.
  for (auto name : {"bob", "Ab1_-.$+&!#xyz01234"}) EXPECT_TRUE(IsValidUsername(name)) << name;
  for (auto name : {"", "ab", "abcdefghijklmnopqrstu", " bob", "b@b", "bób"})
    EXPECT_FALSE(IsValidUsername(name)) << name;
  for (auto email : {"a@b", "first.last+tag@mail.example.org"})
    EXPECT_TRUE(IsValidEmail(email)) << email;
  for (auto email :
       {"", "bob", "@b", "a@", "a@b.", "a..b@c", "a b@c", "Bob <a@b.c>", " a@b.c", "\xe4@b.c"})
    EXPECT_FALSE(IsValidEmail(email)) << email;
  EXPECT_FALSE(IsValidEmail(std::string(250, 'a') + "@b.org"));
  // The optional form takes a blank as no address and ignores outer spaces, which the strict form
  // above refuses.
  EXPECT_TRUE(IsValidOptionalEmail(" ") && IsValidOptionalEmail(" a@b.c "));
  EXPECT_TRUE(IsValidPasswordHash(ToUpper(baseHash)));
  EXPECT_FALSE(IsValidPasswordHash(baseHash + "0") ||
               IsValidPasswordHash("g" + baseHash.substr(1)));
}

TEST(PasswordHash, FollowsTheStandard) {
  const auto stored = ComputeArgon2Hash(baseHash);
  // The prefix checked below has 31 characters. The other 69 fit a 16-byte salt and a 32-byte hash
  // in padded Base64: 24 + 1 + 44.
  EXPECT_EQ(stored.size(), 100u);
  EXPECT_TRUE(stored.starts_with("$argon2id$v=19$m=19456,t=2,p=1$")) << stored;
  const auto verify = [](const std::string& text) {
    return argon2id_verify(text.c_str(), baseHash.data(), baseHash.size());
  };
  // Strips the padding before a dollar sign or the end; the equals signs of the parameters are
  // followed by digits and stay. The library accepts just this form, while our own check must take
  // both.
  const auto unpadded = std::regex_replace(stored, std::regex("=+(\\$|$)"), "$1");
  EXPECT_NE(verify(stored), ARGON2_OK) << "padded";
  EXPECT_EQ(verify(unpadded), ARGON2_OK) << unpadded;

  EXPECT_TRUE(VerifyArgon2Hash(baseHash, stored));
  EXPECT_TRUE(VerifyArgon2Hash(baseHash, unpadded));
  EXPECT_FALSE(VerifyArgon2Hash(ToUpper(baseHash), stored));
  EXPECT_FALSE(Argon2NeedsRehash(stored));
  // Malformed or foreign text must count as a wrong password that needs rehashing, not raise an
  // error.
  for (auto bad : {"", "$argon2id$v=19$m=8,t=1,p=1$$", "$argon2i$v=19$m=8,t=1,p=1$c2FsdA$aGFzaA",
                   "$argon2id$m=8$c2FsdA$aGFzaA"}) {
    EXPECT_FALSE(VerifyArgon2Hash(baseHash, bad)) << bad;
    EXPECT_TRUE(Argon2NeedsRehash(bad)) << bad;
  }
}

class Accounts : public DatabaseTest {
 protected:
  void SetUp() override {
    DatabaseTest::SetUp();
    // A skipped test may have no database to connect to, so no tables are created then.
    if (!IsSkipped()) EnsureTables(connectionString);
  }
  // Answers the nonce as a client does, with the digest of hash and nonce together.
  LoginResult Login(const std::string& name, const std::string& hash = baseHash) {
    return LoginWithNonce(connectionString, name, hash, ToHex(Sha256(hash + "nonce")), "nonce");
  }
  std::string Stored(const std::string& column, const std::string& name) {
    return DatabaseConnection(connectionString)
        .SelectRow("SELECT * FROM accounts WHERE username=@u", {{"u", name}})
        ->Get<std::string>(column, "NULL");
  }
};

TEST_F(Accounts, RegisterAndLogIn) {
  const auto made = RegisterAccount(connectionString, "Bob", " bob@example.org ", baseHash);
  ASSERT_TRUE(made.success) << made.error;
  EXPECT_EQ(Stored("password", "Bob"), "");
  EXPECT_EQ(Stored("email", "Bob"), "bob@example.org");
  EXPECT_EQ(Stored("password_argon2", "Bob").size(), 100u);
  DatabaseConnection db(connectionString);
  EXPECT_EQ(db.SelectValue<int>("SELECT gold + pearls + hp FROM player_data WHERE player_id=@id",
                                {{"id", made.playerId}}),
            100015000);
  EXPECT_EQ(RegisterAccount(connectionString, "BOB", "", baseHash).error, "exists");
  EXPECT_EQ(RegisterAccount(connectionString, "Ann", "BOB@example.org", baseHash).error,
            "email_exists");

  const auto login = Login("bOB");
  EXPECT_TRUE(login.success);
  EXPECT_EQ(login.playerId, made.playerId);
  EXPECT_EQ(login.username, "Bob") << "as registered";

  const auto otherHash = ToHex(Sha256("wrong"));
  // A wrong password, an unknown name and an answer to an older nonce look alike to the caller: id
  // -1 and no error text. A database that can't be reached gives id 0 and an error instead.
  for (const auto& refused :
       {Login("Bob", otherHash), Login("Nobody"),
        LoginWithNonce(connectionString, "Bob", baseHash, ToHex(Sha256(baseHash + "old")), "new")})
    EXPECT_TRUE(!refused.success && refused.playerId == -1 && refused.error.empty());
  const auto broken = LoginWithNonce("Server=127.0.0.1;Port=1", "Bob", baseHash, "", "");
  EXPECT_TRUE(!broken.success && broken.playerId == 0 && !broken.error.empty());
}

TEST_F(Accounts, OlderCredentialsAreUpgradedByTheFirstLogin) {
  const auto current = ComputeArgon2Hash(baseHash);
  const std::vector<uint8_t> salt(8, 's');
  // The parameters written in the text must be those used for hashing, or the check would compute
  // another hash.
  const auto cheap = Concat("$argon2id$v=19$m=64,t=1,p=1$", ToBase64(salt), "$",
                            ToBase64(Argon2id(baseHash, salt, {1, 64, 1}, 32)));
  // A plain digest is accepted in either letter case, even beside an Argon2 hash that doesn't
  // match. A salted one is refused unless a matching Argon2 hash stands beside it. A cheap Argon2
  // hash is accepted and replaced by a stronger one.
  const struct {
    const char* name;
    std::string password, salt, argon2;
    bool accepted;
  } cases[] = {{"legacy", baseHash, "", "", true},
               {"capitals", ToUpper(baseHash), "", "", true},
               {"salted", baseHash, "salt", "", false},
               {"both", baseHash, "salt", current, true},
               {"stale", baseHash, "", ComputeArgon2Hash("old"), true},
               {"cheap", "", "", cheap, true}};
  DatabaseConnection db(connectionString);
  for (const auto& c : cases) {
    db.Execute(  // at noon, for a test beside this one moves the database server's time zone
        "INSERT INTO accounts (username, password, salt, password_argon2, created_at) "
        "VALUES (@u, @p, @s, @a, '2024-12-31 12:00:00')",
        {{"u", c.name}, {"p", c.password}, {"s", c.salt}, {"a", c.argon2}});
    const auto first = Login(c.name);
    EXPECT_EQ(first.success, c.accepted) << c.name;
    if (!c.accepted) continue;
    EXPECT_EQ(first.registrationDate, "31/12/2024");
    const auto upgraded = Stored("password_argon2", c.name);
    EXPECT_TRUE(VerifyArgon2Hash(baseHash, upgraded) && !Argon2NeedsRehash(upgraded)) << c.name;
    EXPECT_EQ(Stored("password", c.name), "");
    EXPECT_TRUE(Login(c.name).success) << c.name;
    // A new hash would have a new salt and so another text; an equal text shows that nothing was
    // written again.
    EXPECT_EQ(Stored("password_argon2", c.name), upgraded) << "only verified the second time";
  }
}

TEST_F(Accounts, AnAddressServesOneOfThoseWhoRegisterAtOnce) {
  std::vector<std::future<RegisterResult>> results;
  // Eight threads race with different names and one address. The losers must be told that the
  // address exists, not get some database error from the collision.
  for (int i = 0; i < 8; ++i)
    results.push_back(std::async(std::launch::async, [=, this] {
      return RegisterAccount(connectionString, Concat("Bob", i), "bob@example.org", baseHash);
    }));
  int made = 0;
  for (auto& each : results) {
    const RegisterResult result = each.get();
    made += result.success;
    EXPECT_EQ(result.error, result.success ? "" : "email_exists");
  }
  EXPECT_EQ(made, 1);
}

TEST_F(Accounts, RenamingWaitsForItsCooldownInUtc) {
  // Neither account has an address, and two empty ones must not clash.
  const int id = RegisterAccount(connectionString, "Bob", "", baseHash).playerId;
  RegisterAccount(connectionString, "Ann", "", baseHash);
  const auto rename = [&](const char* name) {
    DatabaseConnection db(connectionString);
    return ChangeUsername(db, id, name, 7);
  };
  // These refusals must not start the cooldown, or the rename that follows would fail.
  EXPECT_EQ(rename(" ").error, "invalid_username");
  EXPECT_EQ(rename("Bob").error, "same");
  EXPECT_EQ(rename("ANN").error, "exists");

  RunOnServer("SET GLOBAL time_zone='+09:00'");  // for connections opened from now on
  // A pooled connection could still have the old time zone, so this one is opened anew. Were local
  // time stored, the end of the cooldown below would be off by 9 hours, far more than the 5
  // seconds allowed.
  DatabaseConnection elsewhere(connectionString + ";Pooling=false");
  const auto changed = ChangeUsername(elsewhere, id, " Rob ", 7);
  // Put back before anything is checked, as the setting applies to the whole database server.
  RunOnServer("SET GLOBAL time_zone='SYSTEM'");
  EXPECT_TRUE(changed.success) << changed.error;
  EXPECT_EQ(changed.oldUsername + ">" + changed.newUsername, "Bob>Rob");

  const auto early = rename("Bob");
  EXPECT_EQ(early.error, "cooldown");
  EXPECT_NEAR(double(early.nextAllowedUnix), double(UtcSeconds() + 7 * 86400), 5);
  ShiftUtc(7 * 86400 + 1);
  EXPECT_TRUE(rename("Bob").success);
  // Undoes the shift exactly, so tests that run later in this process find the right time.
  ShiftUtc(-7 * 86400 - 1);
}
