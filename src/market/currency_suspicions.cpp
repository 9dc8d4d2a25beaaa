#include "market/currency_suspicions.h"

#include <vector>

#include "engine/log.h"
#include "engine/world.h"
#include "persistence/database.h"
#include "persistence/database_manager.h"

// Nobody misses the oldest of so many.
static constexpr size_t maxWaiting = 10000;
static const PerWorld<std::vector<CurrencySuspicionEvent>> waiting;

static void Insert(const std::string& connectionString,
                   const std::vector<CurrencySuspicionEvent>& events) try {
  const auto textOrNull = [](const std::string& text) {
    return text.empty() ? DatabaseValue() : DatabaseValue(text);
  };
  DatabaseConnection db(connectionString);
  for (const auto& event : events)
    db.Execute(
        "INSERT INTO admin_suspicions (player_id, username, kind, currency, amount_delta, "
        "seconds_elapsed, rate_per_second, current_amount, details, created_at) "
        "VALUES (@pid, @user, @kind, @currency, @delta, 1, @delta, @current, @details, NOW())",
        {{"pid", event.playerId},
         {"user", textOrNull(event.username)},
         {"kind", event.kind},
         {"currency", event.currency},
         {"delta", event.amountDelta},
         {"current", event.currentAmount},
         {"details", textOrNull(event.details)}});
} catch (const std::exception& error) {
  LogWarning("[AdminSuspicion] Insert failed: ", error.what());
}

void ReportCurrencySuspicion(CurrencySuspicionEvent event) {
  auto& events = *waiting;
  if (events.size() >= maxWaiting) events.erase(events.begin());
  events.push_back(std::move(event));
  const auto* db = World::Current().FindFirst<DatabaseManager>();
  if (!db || db->ConnectionString().empty()) return;
  Workers().Run([connectionString = db->ConnectionString(), events = std::exchange(events, {})] {
    Insert(connectionString, events);
  });
}
