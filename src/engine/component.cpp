/*
 * Takes components through creation, enabling and disabling, and runs their delayed actions.
 * Create calls OnCreate once; UpdateRunning compares what should run with what does and calls a
 * hook only on a change. A component that runs but has not started yet is put on the world's
 * starting list. Exceptions from these hooks and actions are logged and go no further, so the
 * caller can continue with other components.
 */
#include "engine/component.h"

#include <algorithm>
#include <deque>
#include <mutex>

#include "engine/log.h"
#include "engine/routines.h"
#include "engine/world.h"

namespace {
struct TypeTable {
  std::mutex mutex;
  // A deque leaves its elements in place when it grows at the end, so the references and pointers
  // handed out by Add and Find stay valid.
  std::deque<ComponentType> types;
};
TypeTable& Types() {
  // Built at the first call, so it is ready even for code that runs during the static
  // initialisation of another file.
  static TypeTable table;
  return table;
}

void RunGuarded(const std::function<void()>& action) {
  try {
    action();
  } catch (...) {
    ReportException(nullptr, "delayed action");
  }
}

// The action is taken by value and so lives in the routine's frame; a reference could dangle after
// the first wait.
Routine RunAfter(double seconds, std::function<void()> action) {
  co_await Seconds{seconds};
  RunGuarded(action);
}

Routine RunEvery(double first, double period, std::function<void()> action) {
  double due = World::Current().time + first;
  for (;;) {
    double wait = due - World::Current().time;
    co_await Seconds{wait};
    RunGuarded(action);
    // With a period of 2, a turn due at 10 and run at 10.1 is followed by one due at 12. If it
    // runs only at 15, the next is due at 15 and the rhythm counts from there.
    due = std::max(due + period, World::Current().time);  // missed turns are skipped
  }
}
}  // namespace

const ComponentType& ComponentType::Add(ComponentType type) {
  auto& table = Types();
  std::lock_guard lock(table.mutex);
  // The index is the position in the table, so it must be taken under the same lock as the
  // insertion.
  type.index = uint32_t(table.types.size());
  return table.types.emplace_back(std::move(type));
}

const ComponentType* ComponentType::Find(std::string_view name) {
  auto& table = Types();
  std::lock_guard lock(table.mutex);
  for (auto& type : table.types)
    if (type.name == name) return &type;
  return nullptr;
}

void ReportException(const Component* where, const char* step) {
  std::string place = where ? where->ClassName() + " on \"" + where->GetObject().name + "\", " : "";
  try {
    // Throws the current exception again to find out its type. This works only while one is being
    // handled; elsewhere a bare throw terminates the program.
    throw;
  } catch (const std::exception& error) {
    LogError(place + step + ": " + error.what());
  } catch (...) {
    LogError(place + step + ": unknown exception");
  }
}

World& Component::GetWorld() const { return object->GetWorld(); }

void Component::SetEnabled(bool value) {
  if (enabled == value) return;
  enabled = value;
  UpdateRunning();
}

void Component::Create() {
  // Marked before OnCreate runs, so a nested call returns at once and a creation that threw is not
  // repeated.
  if (std::exchange(created, true)) return;
  try {
    OnCreate();
  } catch (...) {
    ReportException(this, "create");
  }
}

void Component::UpdateRunning() {
  const bool shouldRun = created && enabled && object->IsActive();
  if (running == shouldRun) return;
  // Set before the hook is called, so a hook that enables or disables its own component is
  // compared with the new state. An exception does not take it back.
  running = shouldRun;
  if (running && !started) GetWorld().starting.push_back(*this);
  try {
    running ? OnEnable() : OnDisable();
  } catch (...) {
    ReportException(this, running ? "enable" : "disable");
  }
}

RoutineHandle Component::Start(Routine routine) {
  return GetWorld().routines->Start(*this, std::move(routine));
}
RoutineHandle Component::After(double seconds, std::function<void()> action) {
  return Start(RunAfter(seconds, std::move(action)));
}
RoutineHandle Component::Every(double first, double period, std::function<void()> action) {
  return Start(RunEvery(first, period, std::move(action)));
}
