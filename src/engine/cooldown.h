#pragma once
#include <string_view>
#include <utility>
#include <vector>

// Keeps something from happening again too soon, on the clock of its world.
//
//   if (!buying.TryBegin(1.5)) return Refuse("Please wait before buying again.");
//
// The pause then runs from the last try that passed, whatever came of it. To count from what was
// accepted in the end, ask IsRunning() or Remaining() first, and Begin() when all is well.
class Cooldown {
 public:
  bool TryBegin(double seconds);  // false, and nothing changes, while it runs
  void Begin(double seconds);     // from now on, even while it runs
  bool IsRunning() const { return Remaining() > 0; }
  double Remaining() const;  // seconds, 0 when it is over

 private:
  double end = 0;
};

// Those of one player, connection or window, by action:
//   if (!client.cooldowns["guild.create"].TryBegin(1.5)) return;
class Cooldowns {
 public:
  struct Action {
    consteval Action(const char* name) : name(name) {}  // a literal, which stays
    std::string_view name;
  };
  Cooldown& operator[](Action action);  // use it at once: the next action may move it

 private:
  std::vector<std::pair<std::string_view, Cooldown>> byAction;
};
