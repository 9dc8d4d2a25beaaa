/*
 * Steps the world at a steady rate, waiting for evenly spaced moments of the monotonic clock and
 * passing on the time that really went by. Signal handlers only set a flag, which the loop checks
 * after each wait.
 */
#include "engine/frame_pacer.h"

#include <sys/prctl.h>

#include <cerrno>
#include <csignal>
#include <ctime>

#include "engine/world.h"

namespace {
constexpr int64_t second = 1'000'000'000;

int64_t Now() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return now.tv_sec * second + now.tv_nsec;
}

volatile std::sig_atomic_t asksToQuit = 0;
}  // namespace

FramePacer::FramePacer() : last(Now()), slot(last) {
  prctl(PR_SET_TIMERSLACK, 1000);  // the usual 50 microseconds would stretch every frame
}

double FramePacer::WaitForFrame(int framesPerSecond) {
  if (framesPerSecond > 0) {
    const int64_t length = second / framesPerSecond, now = Now();
    slot += length;
    // A late frame skips the missed slots but keeps their rhythm: 25 behind with a length of 10
    // adds (25 + 9) / 10 = 3 lengths, ending 5 ahead.
    if (slot < now) slot += (now - slot + length - 1) / length * length;
    const timespec until{slot / second, slot % second};
    // The time is absolute, so an interrupted wait can simply be repeated.
    while (clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &until, nullptr) == EINTR &&
           !asksToQuit) {
    }
  } else {
    slot = Now();
  }
  const int64_t now = Now(), passed = now - last;
  last = now;
  return double(passed) / second;
}

void RunUntilQuit(World& world) {
  const auto quit = [](int) { asksToQuit = 1; };
  for (int signal : {SIGTERM, SIGINT}) std::signal(signal, quit);
  // The terminal was closed, unless the program was started to outlive it.
  if (std::signal(SIGHUP, quit) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
  std::signal(SIGPIPE, SIG_IGN);
  FramePacer pacer;
  while (!world.HasQuit()) {
    const double passed = pacer.WaitForFrame(world.targetFrameRate);
    if (asksToQuit)
      world.Quit();
    else
      world.Step(passed);
  }
}
