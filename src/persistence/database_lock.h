#pragma once
#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

class DatabaseConnection;

// Keeps other servers away from a database as long as it lives. The database itself holds the lock
// for a connection of this server, so a killed one leaves none behind. When the database has been
// away, the lock is taken again as soon as it is back.
class DatabaseLock {
 public:
  explicit DatabaseLock(std::string connectionString);  // throws when another server holds it
  ~DatabaseLock();

  bool IsLost() const { return isLost; }  // another server was quicker after an outage

 private:
  bool TryTake(int patienceSeconds);
  void Keep();

  const std::string connectionString;
  std::unique_ptr<DatabaseConnection> holder;
  int64_t holderId = 0;
  std::atomic<bool> isLost = false;
  std::mutex mutex;
  std::condition_variable wake;
  bool ending = false;
  std::thread thread;
};
