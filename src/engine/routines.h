#pragma once
#include <vector>

#include "engine/routine.h"

// The routines of a world that are waiting. Only what waits costs anything.
class Routines {
 public:
  RoutineHandle Start(Component& owner, Routine routine);
  void RunDue(uint64_t frame, double time);
  void StopAllOf(Component& owner);
  static void Stop(Routine::promise_type& routine);

 private:
  bool Resume(Routine::Handle routine);  // false once it has ended and is destroyed

  std::vector<Routine::Handle> waiting;  // {} where one has ended
};
