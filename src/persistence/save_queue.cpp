/*
 * Moves players from `jobs` to the ledger's Write on several threads, while one more thread writes
 * grants at a fixed pace. Queue files a job under the time from which it may run, WriteSaves takes
 * the earliest one that is due, and Write files it again if it fails. `mutex` guards the shared
 * state but is released during database work, so that a slow save blocks neither Push nor the
 * other threads.
 */
#include "persistence/save_queue.h"

#include <pthread.h>

#include "engine/log.h"
#include "engine/random.h"
#include "persistence/database.h"
#include "persistence/player_ledger.h"

using namespace std::chrono_literals;

// `everybody` stands in `failing` for the grants, which belong to no single player.
static constexpr int saveThreads = 8, attempts = 5, everybody = 0;
static constexpr std::chrono::milliseconds grantInterval = 250ms, pauseAfterLastAttempt = 5s,
                                           flushPatience = 30s, warningInterval = 60s;

SaveQueue::SaveQueue(PlayerLedger& ledger) : ledger(ledger) {
  for (int i = 0; i < saveThreads; ++i) threads.emplace_back([this] { WriteSaves(); });
  threads.emplace_back([this] { WriteGrants(); });
}

SaveQueue::~SaveQueue() {
  {
    std::lock_guard lock(mutex);
    ending = true;
  }
  // The grant thread sleeps on `end` and the save threads on `wake`, so both must be signalled,
  // with one permit for each save thread, before the joins.
  end.notify_all();
  wake.release(saveThreads);
  for (auto& thread : threads) thread.join();
}

void SaveQueue::Push(int playerId) { Queue({playerId, 1}, 0s); }

void SaveQueue::Wake() {
  if (Size() > 0) wake.release();
}

void SaveQueue::Queue(const Job& job, Clock::duration pause) {
  std::lock_guard lock(mutex);
  // A job that already waits keeps its time and attempt: a push does not shorten the pause after a
  // failure.
  if (!queued.insert(job.playerId).second) return;
  jobs.insert({Clock::now() + pause, job});
}

size_t SaveQueue::Size() {
  std::lock_guard lock(mutex);
  return jobs.size();
}

SaveQueue::Counts SaveQueue::TakeCounts() {
  std::lock_guard lock(mutex);
  return std::exchange(counts, {});
}

void SaveQueue::WriteSaves() {
  pthread_setname_np(pthread_self(), "SaveWorker");
  std::unique_lock lock(mutex);
  while (!ending) {
    const auto first = jobs.begin();
    const auto due = first == jobs.end() ? std::optional<Clock::time_point>() : first->first;
    if (due && *due <= Clock::now()) {
      const Job job = first->second;
      jobs.erase(first);
      // Erased before the write, so that a push during it queues the player again instead of being
      // lost.
      queued.erase(job.playerId);
      // One Wake thus spreads from thread to thread until there is no job left to take.
      if (!jobs.empty()) wake.release();  // somebody else waits for the next
      lock.unlock();
      Write(job);
    } else {
      // A permit released between this unlock and the wait is kept by the semaphore, so no wake-up
      // is lost.
      lock.unlock();
      if (due)
        (void)wake.try_acquire_until(*due);
      else
        wake.acquire();
    }
    lock.lock();
  }
}

void SaveQueue::Write(const Job& job) {
  try {
    ledger.Write(job.playerId);
    // TellOfSuccess locks `mutex` itself, as do TellOfFailure and Queue, so the lock for the
    // counts is taken after them.
    TellOfSuccess(job.playerId);
    std::lock_guard lock(mutex);
    ++counts.ok;
  } catch (const std::exception& error) {
    const auto* databaseError = dynamic_cast<const DatabaseError*>(&error);
    const bool transient = databaseError && databaseError->IsTransient();
    TellOfFailure(job.playerId, error.what());
    // Attempts 1 to 4 are followed by pauses of 0.5, 1, 1.5 and 2 s, or 120 to 480 ms for
    // transient errors, plus a random part that spreads players who failed together. After the
    // fifth the count starts again at 1. If the player was pushed during the write, that job stays
    // and this one is ignored.
    if (job.attempt == attempts)
      Queue({job.playerId, 1}, pauseAfterLastAttempt);
    else
      Queue({job.playerId, job.attempt + 1},
            job.attempt * (transient ? 120ms : 500ms) + ThreadRandom().Int(0, 80) * 1ms);
    std::lock_guard lock(mutex);
    ++(job.attempt == attempts ? counts.fail : counts.retry);
    if (job.attempt < attempts && transient) ++counts.transientRetry;
  }
}

void SaveQueue::TellOfFailure(int playerId, const char* error) {
  std::lock_guard lock(mutex);
  const bool isAlone = failing.empty();  // and may succeed at once, if it was a deadlock
  failing.insert(playerId);
  if (isAlone || (isOutage && Clock::now() < nextWarning)) return;
  isOutage = true;
  nextWarning = Clock::now() + warningInterval;
  LogWarning("Players are not saved at the moment: ", error,
             ". Everything is saved as soon as the database takes it.");
}

void SaveQueue::TellOfSuccess(int playerId) {
  std::lock_guard lock(mutex);
  failing.erase(playerId);
  // The exchange comes last, so that the outage ends only when nobody is failing and no job is
  // left.
  if (!failing.empty() || !jobs.empty() || !std::exchange(isOutage, false)) return;
  Log("The database is back, and everything is saved.");
}

void SaveQueue::WriteGrants() {
  pthread_setname_np(pthread_self(), "GrantWorker");
  std::unique_lock lock(mutex);
  while (!ending) {
    lock.unlock();
    // Taken before the work, so that its duration counts: after 100 ms of writing the thread waits
    // 150 ms.
    const auto next = Clock::now() + grantInterval;
    try {
      ledger.WriteGrants();
      ledger.WriteRecords();
      TellOfSuccess(everybody);
    } catch (const std::exception& error) {
      TellOfFailure(everybody, error.what());
    }
    lock.lock();
    end.wait_until(lock, next, [this] { return ending; });
  }
}

size_t SaveQueue::Flush(const std::function<bool()>& isHopeless) {
  {
    std::lock_guard lock(mutex);  // nobody pauses any longer
    std::multimap<Clock::time_point, Job> all;
    // Rebuilds the queue with every waiting player due now and at the first attempt. Saves that
    // fail from here on pause as usual.
    for (int playerId : queued) all.insert({Clock::now(), {playerId, 1}});
    jobs = std::move(all);
    wake.release(saveThreads);
  }
  auto progress = Clock::now();
  for (size_t left = ledger.CountOpen(); left > 0;) {
    std::this_thread::sleep_for(5ms);
    if (isHopeless() || Clock::now() > progress + flushPatience) {
      LogError("The database takes nothing. Players not saved: ", left);
      return left;
    }
    const size_t now = ledger.CountOpen();
    // Each fall of the count starts the 30 s anew, so a slow database may take longer in total as
    // long as it advances.
    if (now < left) progress = Clock::now();
    left = now;
  }
  return 0;
}
