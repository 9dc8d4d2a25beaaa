#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct SavedLogin {
  std::string username, password;
};

// The last three logins that the player asked to remember, the latest first. Names stand in the
// user's settings, passwords in the system's keyring and nowhere else.
class RememberedLogins {
 public:
  static constexpr size_t most = 3;

  RememberedLogins();

  // What has no password any more is left out. The password is empty as long as the keyring doesn't
  // tell it.
  std::vector<SavedLogin> Load() const;
  void Remember(const std::string& username, const std::string& password);
  void Forget(const std::string& username);
  // Does nothing unless the old name is remembered.
  void Rename(const std::string& from, const std::string& to, const std::string& password);
  void ClearLegacyHashes() const;

  // The keyring; tests bring their own.
  std::function<bool()> hasKeyring;
  std::function<std::optional<std::string>(std::string_view user)> recall;
  std::function<void(std::string_view user, std::string_view password)> keep;
  std::function<void(std::string_view user)> forget;

 private:
  void Write(const std::vector<SavedLogin>& logins) const;
};
