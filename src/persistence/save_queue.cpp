#include "persistence/save_queue.h"

#include <pthread.h>

#include "engine/log.h"
#include "engine/random.h"
#include "persistence/database.h"
#include "persistence/player_ledger.h"

using namespace std::chrono_literals;

static constexpr int saveThreads = 3, attempts = 5;
static constexpr std::chrono::milliseconds grantInterval = 250ms, pauseAfterLastAttempt = 15s;

static bool IsTransient(const std::exception& error) {
  const auto* databaseError = dynamic_cast<const DatabaseError*>(&error);
  return databaseError && databaseError->IsTransient();
}

static std::chrono::milliseconds RetryDelay(int attempt, bool transient) {
  return attempt * (transient ? 120ms : 500ms) + ThreadRandom().Int(0, 80) * 1ms;
}

SaveQueue::SaveQueue(PlayerLedger& ledger) : ledger(ledger) {
  for (int i = 0; i < saveThreads; ++i)
    threads.emplace_back([this, i] {
      // The system cuts names off after 15 characters.
      pthread_setname_np(pthread_self(), Concat("SaveWorker-", i).c_str());
      WriteSaves();
    });
  threads.emplace_back([this] { WriteGrants(); });
}

SaveQueue::~SaveQueue() {
  Flush();
  {
    std::lock_guard lock(mutex);
    ending = true;
  }
  wake.notify_all();
  for (auto& thread : threads) thread.join();
}

void SaveQueue::Push(int playerId) {
  std::lock_guard lock(mutex);
  if (!queued.insert(playerId).second) return;
  jobs.insert({Clock::now(), {playerId, 1}});
  wake.notify_all();  // the thread for grants waits here too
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
  std::unique_lock lock(mutex);
  while (!ending) {
    const auto first = jobs.begin();
    if (first == jobs.end()) {
      wake.wait(lock);
      continue;
    }
    if (first->first > Clock::now()) {
      const auto due = first->first;
      wake.wait_until(lock, due);
      continue;
    }
    const Job job = first->second;
    jobs.erase(first);
    queued.erase(job.playerId);
    ++busy;
    lock.unlock();
    const auto pause = Try(job);
    lock.lock();

    const bool givenUp = flushing && job.attempt == attempts;
    if (pause && !givenUp && queued.insert(job.playerId).second)
      jobs.insert({Clock::now() + *pause, {job.playerId, job.attempt % attempts + 1}});
    if (--busy == 0 && jobs.empty()) idle.notify_all();
  }
}

std::optional<SaveQueue::Clock::duration> SaveQueue::Try(const Job& job) {
  try {
    ledger.Write(job.playerId);
    std::lock_guard lock(mutex);
    ++counts.ok;
    return {};
  } catch (const std::exception& error) {
    const bool transient = IsTransient(error);
    const auto name = Concat("BG save id=", job.playerId);
    if (job.attempt == attempts)
      LogError(name, " FAILED after ", attempts, " attempts: ", error.what());
    else if (!transient)
      LogWarning(name, " attempt ", job.attempt, " failed: ", error.what(), " (retrying...)");

    std::lock_guard lock(mutex);
    if (job.attempt == attempts) {
      ++counts.fail;
      return pauseAfterLastAttempt;
    }
    ++counts.retry;
    counts.transientRetry += transient;
    return RetryDelay(job.attempt, transient);
  }
}

void SaveQueue::WriteGrants() {
  pthread_setname_np(pthread_self(), "GrantWorker");
  std::unique_lock lock(mutex);
  while (!ending) {
    lock.unlock();
    const auto next = Clock::now() + grantInterval;
    try {
      ledger.WriteGrants(PlayerLedger::Busy::Skip);
    } catch (const std::exception& error) {
      LogWarning("FlushPendingRewardsAsync failed: ", error.what());
    }
    lock.lock();
    while (!ending && Clock::now() < next) wake.wait_until(lock, next);
  }
}

void SaveQueue::Flush() {
  {
    std::unique_lock lock(mutex);
    flushing = true;
    std::multimap<Clock::time_point, Job> all;
    for (const auto& [due, job] : std::exchange(jobs, {}))
      all.insert({Clock::now(), {job.playerId, 1}});
    jobs = std::move(all);
    wake.notify_all();
    idle.wait(lock, [this] { return jobs.empty() && busy == 0; });
    flushing = false;
  }
  FlushGrants();
}

void SaveQueue::FlushGrants() {
  for (int attempt = 1;; ++attempt) {
    try {
      return ledger.WriteGrants(PlayerLedger::Busy::Wait);
    } catch (const std::exception& error) {
      if (attempt == attempts) {
        LogWarning("FlushPendingRewardsSync failed: ", error.what());
        return;
      }
      std::this_thread::sleep_for(RetryDelay(attempt, IsTransient(error)));
    }
  }
}
