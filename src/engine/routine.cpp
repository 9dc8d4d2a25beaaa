/*
 * Runs coroutines on behalf of components, one segment at a time. Start takes the handle out of
 * the Routine and resumes it at once; if it then waits, it joins the list that RunDue goes
 * through. The awaiters write into the promise what the routine waits for, and RunDue reads it
 * there. Resume and Stop destroy a routine that has ended, along with the one it was waiting for.
 */
#include "engine/routine.h"

#include <algorithm>

#include "engine/component.h"
#include "engine/routines.h"
#include "engine/signal.h"
#include "engine/world.h"

void Routine::promise_type::unhandled_exception() { ReportException(owner, "routine"); }

// At time 10, a wait of 1.5 is over in the first frame whose time is at least 11.5. Zero or less
// leaves only the frame to wait for.
void Seconds::await_suspend(Routine::Handle waiting) const {
  World& world = World::Current();
  waiting.promise().waitingSince = world.frame;
  waiting.promise().wakeAt = seconds > 0 ? world.time + seconds : 0;
}

void Routine::await_suspend(Handle waiting) {
  auto& promise = waiting.promise();
  NextFrame{}.await_suspend(waiting);
  // The child may end within Start; the Ref then reads as none, and the caller goes on in a later
  // frame.
  promise.waitingFor = promise.owner->Start(std::move(*this)).routine;
}

void RoutineHandle::Stop() {
  if (routine) Routines::Stop(*routine);
}

RoutineHandle Routines::Start(Component& owner, Routine routine) {
  Routine::Handle handle = std::exchange(routine.handle, {});
  handle.promise().owner = &owner;
  owner.hasRoutines = true;
  // Made before Resume, which may destroy the routine; the handle then reads as not running.
  RoutineHandle started(handle.promise());
  if (Resume(handle)) waiting.push_back(handle);
  return started;
}

bool Routines::Resume(Routine::Handle routine) {
  auto& promise = routine.promise();
  promise.running = true;
  routine.resume();
  promise.running = false;
  if (!routine.done() && !promise.stopped) return true;
  // Copied out first, because the promise dies with the coroutine.
  Ref<Routine::promise_type> child = promise.waitingFor;
  routine.destroy();
  if (child) Stop(*child);
  return false;
}

void Routines::Stop(Routine::promise_type& routine) {
  routine.stopped = true;  // destroyed when its turn comes: it may be the one that runs now
  if (routine.running) return;
  auto& all = World::Current().routines->waiting;
  auto handle = Routine::Handle::from_promise(routine);
  // The place is emptied and not erased, since RunDue may be walking the list by index.
  if (auto found = std::find(all.begin(), all.end(), handle); found != all.end()) *found = {};
  Ref<Routine::promise_type> child = routine.waitingFor;
  handle.destroy();
  if (child) Stop(*child);
}

// The count is taken beforehand, so a routine started during the pass is not looked at until the
// next one.
void Routines::RunDue(uint64_t frame, double time) {
  // Routines may start and stop others here: walk by index, and take a place out while its owner
  // runs.
  for (size_t i = 0, count = waiting.size(); i < count; ++i) {
    if (!waiting[i]) continue;
    auto& promise = waiting[i].promise();
    if (promise.waitingSince >= frame || promise.wakeAt > time || promise.waitingFor) continue;
    if (!promise.owner->IsAlive()) continue;  // ends with the release of its component
    auto routine = std::exchange(waiting[i], {});
    // Indexed afresh, because a Start in the meantime may have moved the list's memory.
    if (Resume(routine)) waiting[i] = routine;
  }
  std::erase(waiting, Routine::Handle());
}

void Routines::StopAllOf(Component& owner) {
  for (size_t i = 0; i < waiting.size(); ++i)
    if (waiting[i] && waiting[i].promise().owner == &owner) Stop(waiting[i].promise());
}
