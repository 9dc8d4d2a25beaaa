#pragma once
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <thread>
#include <vector>

class PlayerLedger;

// The threads that bring to the database what is due in the ledger: three write players in the
// order queued, one adds grants to the rows four times a second. A failed save is tried five times,
// then again later: nothing is dropped while the program runs. The destructor flushes.
class SaveQueue {
 public:
  explicit SaveQueue(PlayerLedger& ledger);
  ~SaveQueue();
  SaveQueue(const SaveQueue&) = delete;

  void Push(int playerId);  // a player stands in the queue once at most
  size_t Size();

  // Waits until everything queued and every grant is written or has failed five times.
  void Flush();

  struct Counts {
    int64_t ok = 0, retry = 0, transientRetry = 0, fail = 0;
  };
  Counts TakeCounts();  // since the last call

 private:
  using Clock = std::chrono::steady_clock;
  struct Job {
    int playerId, attempt;
  };

  void WriteSaves();
  void WriteGrants();
  // Returns the pause before the next attempt, if one is needed.
  std::optional<Clock::duration> Try(const Job& job);
  void FlushGrants();

  PlayerLedger& ledger;
  std::mutex mutex;
  std::condition_variable wake, idle;
  std::multimap<Clock::time_point, Job> jobs;  // by the time from which they may run
  std::set<int> queued;
  int busy = 0;
  bool flushing = false, ending = false;
  Counts counts;
  std::vector<std::thread> threads;
};
