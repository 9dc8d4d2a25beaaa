/*
 * Keeps a short list of logins in two places: the names in numbered settings with a count, the
 * passwords behind the recall, keep and forget functions. Load joins the two. Remember and Forget
 * load the list, alter it, let Write store all the names again and pass the change of password to
 * the keyring. Names are compared without regard to case.
 */
#include "client/shell/remembered_logins.h"

#include <algorithm>

#include "engine/credentials.h"
#include "engine/text.h"
#include "engine/world.h"

namespace {
constexpr char countKey[] = "login_saved_count";
constexpr char passwordMask[] = "********";  // of an early version's password field
std::string NameKey(size_t i) { return Concat("login_saved_username_", i); }

// A digest instead of a password, as an early version stored it.
bool LooksLikeSha256Hex(std::string_view text) {
  return text.size() == 64 && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

KeyValueStore& Settings() { return World::Current().settings; }

void EraseUser(std::vector<SavedLogin>& logins, const std::string& username) {
  std::erase_if(logins, [&](auto& login) { return EqualsIgnoreCase(login.username, username); });
}
}  // namespace

RememberedLogins::RememberedLogins()
    : hasKeyring(HasKeyring),
      recall(RecallPassword),
      keep(RememberPassword),
      forget(ForgetPassword) {}

std::vector<SavedLogin> RememberedLogins::Load() const {
  std::vector<SavedLogin> logins;
  const int count = std::clamp(Settings().GetInt(countKey), 0, int(most));
  for (int i = 0; i < count; ++i) {
    const std::string username = Settings().GetString(NameKey(i));
    if (username.empty()) continue;
    const std::optional<std::string> password = recall(username);
    if (password && LooksLikeSha256Hex(*password)) {
      // The name goes but the count stays, so that later slots are still read: with a count of 3
      // and slot 1 emptied, the next Load skips slot 1 and still finds slot 2.
      Settings().Delete(NameKey(i));
      Settings().Save();
      forget(username);
    } else if (password != "") {
      // No answer differs from an empty one: nullopt passes the test and gives an entry with an
      // empty password, while a stored empty string drops the name.
      logins.push_back({username, password.value_or("")});
    }
  }
  return logins;
}

void RememberedLogins::Write(const std::vector<SavedLogin>& logins) const {
  // Goes over all the slots and not just the filled ones, or names of a longer list would stay
  // behind: two logins fill slots 0 and 1 and delete slot 2.
  for (size_t i = 0; i < most; ++i) {
    if (i < logins.size())
      Settings().SetString(NameKey(i), logins[i].username);
    else
      Settings().Delete(NameKey(i));
  }
  Settings().SetInt(countKey, int(logins.size()));
  Settings().Save();
}

void RememberedLogins::Remember(const std::string& username, const std::string& password) {
  if (username.empty() || password.empty() || password == passwordMask ||
      LooksLikeSha256Hex(password))
    return;
  std::vector<SavedLogin> logins = Load();
  // Erased before the insert, so that a known name moves to the front and pushes nobody out.
  EraseUser(logins, username);
  logins.insert(logins.begin(), {username, password});
  if (logins.size() > most) {
    // Has to come before pop_back, which destroys the name that is passed here.
    forget(logins.back().username);
    logins.pop_back();
  }
  keep(username, password);
  Write(logins);
}

void RememberedLogins::Forget(const std::string& username) {
  std::vector<SavedLogin> logins = Load();
  EraseUser(logins, username);
  Write(logins);
  forget(username);
}

void RememberedLogins::Rename(const std::string& from, const std::string& to,
                              const std::string& password) {
  const std::vector<SavedLogin> logins = Load();
  if (std::ranges::none_of(logins,
                           [&](auto& login) { return EqualsIgnoreCase(login.username, from); }))
    return;
  // Forgetting first frees the slot: with three logins, Remember would otherwise drop the last one
  // to make room.
  Forget(from);
  Remember(to, password);
}

void RememberedLogins::ClearLegacyHashes() const {
  for (size_t i = 0; i < most; ++i) Settings().Delete(Concat("login_saved_basehash_", i));
  Settings().Save();
}
