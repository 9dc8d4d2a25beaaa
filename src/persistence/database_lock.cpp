#include "persistence/database_lock.h"

#include <pthread.h>

#include <ctime>
#include <map>

#include "persistence/database.h"

using namespace std::chrono_literals;

static constexpr int64_t trustedSeconds = 20;

namespace {
struct Confirmations {
  std::mutex mutex;
  std::condition_variable next;
  std::map<std::string, int64_t> trustedUntil;  // by connection string, as long as a lock lives
};
Confirmations& Confirmed() {
  static Confirmations confirmed;
  return confirmed;
}

// Goes on while the process or the whole machine stands still.
int64_t Now() {
  timespec now;
  clock_gettime(CLOCK_BOOTTIME, &now);
  return now.tv_sec;
}

void TrustUntil(const std::string& connectionString, int64_t end) {
  std::lock_guard lock(Confirmed().mutex);
  Confirmed().trustedUntil[connectionString] = end;
  Confirmed().next.notify_all();
}
}  // namespace

void DatabaseLock::CheckBeforeWriting(const std::string& connectionString) {
  std::unique_lock lock(Confirmed().mutex);
  const auto isTrusted = [&, &all = Confirmed().trustedUntil] {
    const auto found = all.find(connectionString);
    return found == all.end() || Now() < found->second;
  };
  if (!Confirmed().next.wait_for(lock, 1s, isTrusted))
    throw DatabaseError(DatabaseError::Unreachable, "the lock on the database is not confirmed");
}

void DatabaseLock::Doubt(const std::string& connectionString) {
  std::lock_guard lock(Confirmed().mutex);
  auto& all = Confirmed().trustedUntil;
  if (const auto found = all.find(connectionString); found != all.end()) found->second = 0;
}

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
  std::lock_guard lock(Confirmed().mutex);
  if (holder) Confirmed().trustedUntil.erase(connectionString);
}

// Somebody may have put back a backup that doesn't know this server, or is older than the table.
static int64_t LatestRun(DatabaseConnection& db) {
  try {
    return db.SelectValue<int64_t>("SELECT MAX(id) FROM server_runs").value_or(0);
  } catch (const DatabaseError& error) {
    if (error.number != DatabaseError::UnknownTable) throw;
    return 0;
  }
}

bool DatabaseLock::TryTake(int patienceSeconds) {
  auto db = std::make_unique<DatabaseConnection>(connectionString);
  // It closes this connection too at the end, since its settings differ from those of others.
  db->Execute("SET SESSION wait_timeout=30");
  const int64_t asked = Now();
  const bool isTaken =
      db->SelectValue<int>("SELECT GET_LOCK(LEFT(CONCAT('tidewake ', DATABASE()), 64), @patience)",
                           {{"patience", patienceSeconds}}) == 1;
  const int64_t latest = LatestRun(*db);
  // That it isn't taken proves nothing: the database may still hold it for the old connection.
  isLost = run && latest > run;
  if (!isTaken || isLost) return false;
  TrustUntil(connectionString, asked + trustedSeconds);
  if (latest < run) wasPutBack = true;
  if (!run) {
    const auto now = db->SelectValue<int64_t>(
        "SELECT TIMESTAMPDIFF(MICROSECOND, '1970-01-01', UTC_TIMESTAMP(6))");
    run = std::max(*now, latest + 1);
  }
  if (latest < run) {
    db->Execute(
        "CREATE TABLE IF NOT EXISTS server_runs (id BIGINT AUTO_INCREMENT PRIMARY KEY, "
        "began TIMESTAMP NOT NULL DEFAULT CURRENT_TIMESTAMP)");
    db->Execute("INSERT INTO server_runs (id) VALUES (@run)", {{"run", run}});
  }
  holder = std::move(db);
  return true;
}

void DatabaseLock::Keep() {
  pthread_setname_np(pthread_self(), "DatabaseLock");
  std::unique_lock lock(mutex);
  while (!ending && !isLost) {
    lock.unlock();
    try {
      const int64_t asked = Now();
      if (!holder) {
        TryTake(1);
      } else {
        holder->SelectValue<int>("SELECT 1");
        TrustUntil(connectionString, asked + trustedSeconds);
      }
    } catch (const std::exception&) {
      holder.reset();
      Doubt(connectionString);
    }
    lock.lock();
    wake.wait_for(lock, 100ms, [this] { return ending; });
  }
}
