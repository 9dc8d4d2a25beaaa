#pragma once
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

class DatabaseConnection;

// Keeps other servers away from a database as long as it lives. The database itself holds the lock
// for a connection of this server, so a killed one leaves none behind. When the database has been
// away, the lock is taken again as soon as it is back.
//
// The database frees it after 30 seconds of silence: this server may have stood still. So nothing
// is written with the same connection string unless the lock was confirmed within the last 20. A
// transaction that was begun before is rolled back by the database after 5 seconds of silence, so
// it can't be committed once another server may be here. Who has lost the lock never writes again.
class DatabaseLock {
 public:
  explicit DatabaseLock(std::string connectionString);  // throws when another server holds it
  ~DatabaseLock();

  bool IsLost() const { return isLost; }  // another server has been here meanwhile
  // Once after an outage: the data is an old backup's, and lacks what this server has saved.
  bool WasPutBack() { return wasPutBack.exchange(false); }

  // Waits a second if a lock on the database is not confirmed, then throws as if it were away.
  static void CheckBeforeWriting(const std::string& connectionString);
  // A line to the database has broken, and perhaps the lock's: it has to be confirmed anew.
  static void Doubt(const std::string& connectionString);

 private:
  bool TryTake(int patienceSeconds);
  void Keep();

  const std::string connectionString;
  std::unique_ptr<DatabaseConnection> holder;
  // Microseconds, by the database's clock, at which this server began. A later one on the same data
  // has a higher number, even if the clock was put back or the data is an old backup's.
  int64_t run = 0;
  std::atomic<bool> isLost = false, wasPutBack = false;
  std::mutex mutex;
  std::condition_variable wake;
  bool ending = false;
  std::thread thread;
};
