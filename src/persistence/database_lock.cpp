#include "persistence/database_lock.h"

#include <pthread.h>

#include "persistence/database.h"

using namespace std::chrono_literals;

DatabaseLock::DatabaseLock(std::string connection) : connectionString(std::move(connection)) {
  constexpr int killedServerNeeds = 3;  // until the database notices its end
  if (!TryTake(killedServerNeeds))
    throw std::runtime_error("Another server uses this database already.");
  thread = std::thread([this] { Keep(); });
}

DatabaseLock::~DatabaseLock() {
  {
    std::lock_guard lock(mutex);
    ending = true;
  }
  wake.notify_all();
  thread.join();
}

bool DatabaseLock::TryTake(int patienceSeconds) {
  auto db = std::make_unique<DatabaseConnection>(connectionString);
  // Should this machine lose its power, the database closes the silent connection. It closes this
  // one too at the end, since its settings differ from those of others.
  db->Execute("SET SESSION wait_timeout=30");
  const DatabaseParameters lock{{"patience", patienceSeconds}};
  if (db->SelectValue<int>("SELECT GET_LOCK(LEFT(CONCAT('tidewake ', DATABASE()), 64), @patience)",
                           lock) != 1) {
    // After an outage the database may still hold it for the old connection.
    isLost =
        db->SelectValue<int64_t>("SELECT IS_USED_LOCK(LEFT(CONCAT('tidewake ', DATABASE()), 64))")
            .value_or(holderId) != holderId;
    return false;
  }
  holderId = *db->SelectValue<int64_t>("SELECT CONNECTION_ID()");
  holder = std::move(db);
  return true;
}

void DatabaseLock::Keep() {
  pthread_setname_np(pthread_self(), "DatabaseLock");
  std::unique_lock lock(mutex);
  while (!ending && !isLost) {
    lock.unlock();
    try {
      if (holder)
        holder->SelectValue<int>("SELECT 1");
      else
        TryTake(1);
    } catch (const std::exception&) {
      holder.reset();
    }
    lock.lock();
    wake.wait_for(lock, holder ? 1s : 100ms, [this] { return ending; });
  }
}
