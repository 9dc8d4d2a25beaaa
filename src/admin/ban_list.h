#pragma once
#include <chrono>
#include <functional>
#include <optional>
#include <string>

#include "engine/component.h"
#include "engine/worker_pool.h"

class DatabaseManager;

// The bans of user names, kept in the table `bans`. Ends of bans are counted on the database's
// clock alone. Create it on the server, after its DatabaseManager. Nobody waits for the database:
// answers come later, on the main thread, or at once if there is no database to ask.
class BanSystem : public Component {
 public:
  struct BanCheckResult {
    bool isUnknown = false;  // the list cannot be read
    bool isBanned = false;
    std::string reason;
    std::optional<std::chrono::local_seconds> expiresAt;  // as stored; none = for good

    std::string Text() const;  // what the banned player reads
  };

  static void IsBannedAsync(const std::string& username,
                            std::function<void(BanCheckResult)> callback);

  // Bans and unbans take effect in the order asked for. The callback hears the ban, or whether the
  // unban worked. Zero days or less is for good.
  static void BanPlayer(const std::string& username, const std::string& reason, int durationDays,
                        const std::string& bannedBy, std::function<void(BanCheckResult)> callback);
  static void UnbanPlayer(const std::string& username, const std::string& unbannedBy,
                          std::function<void(bool)> callback);

  static std::string DurationText(int durationDays);  // "PERMANENT" or "2 days"

  void OnCreate() override;

 private:
  static BanSystem* WithDatabase();  // none if there is no database to ask

  Ref<DatabaseManager> database;
  WorkerPool changes{1};  // one thread keeps them in order
};
