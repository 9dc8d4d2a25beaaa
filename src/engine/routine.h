#pragma once
#include <coroutine>
#include <cstdint>
#include <exception>
#include <utility>

#include "engine/ref.h"

class Component;

// A function that waits. Component::Start runs it up to its first wait; later segments run once per
// frame, after all updates. Whatever ends it (returning, throwing, being stopped, its component's
// end) destroys its locals, so a scope guard in it releases what it holds.
//
//   Routine Repair(int amount) {
//     co_await Seconds{1.5};    // NextFrame{} waits for the next frame
//     co_await Hammer(amount);  // another routine, to its end
//   }
//
// Take parameters by value. Debian 12's g++ destroys twice whatever owns something (text, a
// function) and is built with braces, or captured by a lambda, inside a co_await expression: wait
// only for plain numbers, a named local or the result of a function.
class Routine {
 public:
  struct promise_type;
  using Handle = std::coroutine_handle<promise_type>;

  struct promise_type : Referable {
    Component* owner = nullptr;
    double wakeAt = 0;
    uint64_t waitingSince = 0;  // the frame; no wait ends in the frame in which it began
    Ref<promise_type> waitingFor;
    bool running = false, stopped = false;

    Routine get_return_object() { return Routine(Handle::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception();  // logged; the routine has ended
  };

  explicit Routine(Handle handle) : handle(handle) {}
  Routine(Routine&& other) noexcept : handle(std::exchange(other.handle, {})) {}
  ~Routine() {
    if (handle) handle.destroy();
  }

  // Waiting for a routine starts it for the same component.
  bool await_ready() const { return false; }
  void await_suspend(Handle waiting);
  void await_resume() const {}

 private:
  friend class Routines;
  Handle handle;
};

struct Seconds {
  double seconds = 0;
  bool await_ready() const { return false; }
  void await_suspend(Routine::Handle waiting) const;
  void await_resume() const {}
};
struct NextFrame {
  bool await_ready() const { return false; }
  void await_suspend(Routine::Handle waiting) const { Seconds{0}.await_suspend(waiting); }
  void await_resume() const {}
};

// Stops or asks after a started routine. Copies mean the same routine.
class RoutineHandle {
 public:
  RoutineHandle() = default;
  bool IsRunning() const { return bool(routine); }
  void Stop();

 private:
  friend class Routine;
  friend class Routines;
  explicit RoutineHandle(Routine::promise_type& routine) : routine(routine) {}
  Ref<Routine::promise_type> routine;
};
