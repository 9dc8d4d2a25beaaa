#pragma once
#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <semaphore>
#include <set>
#include <thread>
#include <vector>

class PlayerLedger;

// The threads that bring to the database what is due in the ledger: eight write players in the
// order queued, one adds grants and records to the rows four times a second. A failed save is
// repeated until it succeeds: nothing is dropped as long as the program runs. The log tells when
// the database begins to fail, once a minute, and when everything is saved.
class SaveQueue {
 public:
  explicit SaveQueue(PlayerLedger& ledger);
  ~SaveQueue();  // waits for the saves that are being written, not for the others
  SaveQueue(const SaveQueue&) = delete;

  void Push(int playerId);  // a player stands in the queue once at most
  void Wake();              // once a frame: it costs more than pushing all of them
  size_t Size();

  // Waits until the database holds everything. Gives up, and says so, after 30 s in which it took
  // nothing, or once it is hopeless. Returns how many players are not saved.
  size_t Flush(const std::function<bool()>& isHopeless);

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
  void Write(const Job& job);
  void Queue(const Job& job, Clock::duration pause);
  void TellOfFailure(int playerId, const char* error);
  void TellOfSuccess(int playerId);

  PlayerLedger& ledger;
  std::counting_semaphore<> wake{0};  // one thread looks at the jobs again
  std::condition_variable end;
  std::mutex mutex;  // guards the following
  std::multimap<Clock::time_point, Job> jobs;  // by the time from which they may run
  std::set<int> queued;
  Counts counts;
  std::set<int> failing;  // the last save of these players has failed
  bool isOutage = false;
  Clock::time_point nextWarning;
  bool ending = false;
  std::vector<std::thread> threads;
};
