/*
 * Follows the server's clock: answers move `target`, and Advance lets `difference` catch up
 * gradually.
 */
#include "net/network_clock.h"

#include <algorithm>

void NetworkClock::Advance(double seconds) {
  // At most 5% of the elapsed time: a frame of 0.02 s shifts the difference by 0.001 s at most.
  const double missing = target - difference, most = seconds * 0.05;
  difference += std::clamp(missing * std::min(seconds, 1.0), -most, most);
}

void NetworkClock::AddNotice(double serverTime, double now) {
  if (answers == 0) difference = target = serverTime - now;
}

void NetworkClock::AddAnswer(double asked, double serverTime, double now) {
  recent[answers++ % recent.size()] = {serverTime - now, serverTime - asked, now};
  double low = serverTime - now, high = serverTime - asked;
  for (size_t i = 0; i < std::min(answers, recent.size()); ++i) {
    // Old bounds count for less: one from 10 s ago is widened by 1 ms on both sides.
    const double drift = (now - recent[i].at) * 1e-4;  // no two clocks run alike
    const double nextLow = std::max(low, recent[i].low - drift);
    const double nextHigh = std::min(high, recent[i].high + drift);
    if (nextLow > nextHigh) continue;  // one of the clocks has jumped since
    low = nextLow, high = nextHigh;
  }
  target = (low + high) / 2;
  if (answers == 1) difference = target;
}
