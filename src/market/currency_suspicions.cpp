/*
 * Collects suspicious gains in a queue per world and writes the whole queue to the database as
 * soon as a report finds one with a connection string. Nothing else starts a write, so events that
 * came too early wait for the next report after the database is there.
 */
#include "market/currency_suspicions.h"

#include <vector>

#include "engine/world.h"
#include "persistence/database.h"
#include "persistence/database_manager.h"

// Nobody misses the oldest of so many.
static constexpr size_t maxWaiting = 10000;
static const PerWorld<std::vector<CurrencySuspicionEvent>> waiting;

// Each gain is stored as made within one second, so the rate equals the amount: 500 gold gives a
// rate of 500.
static void Insert(DatabaseConnection& db, const std::vector<CurrencySuspicionEvent>& events) {
  const auto textOrNull = [](const std::string& text) {
    return text.empty() ? DatabaseValue() : DatabaseValue(text);
  };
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
}

void ReportCurrencySuspicion(CurrencySuspicionEvent event) {
  auto& events = *waiting;
  if (events.size() >= maxWaiting) events.erase(events.begin());
  events.push_back(std::move(event));
  auto* database = World::Current().FindFirst<DatabaseManager>();
  if (!database || database->ConnectionString().empty()) return;
  // The exchange moves the events into the job and empties the queue, so the next report doesn't
  // insert them again.
  database->Ask(
      "[AdminSuspicion] Insert failed: ",
      [events = std::exchange(events, {})](DatabaseConnection& db) { Insert(db, events); },
      [](bool) {});
}
