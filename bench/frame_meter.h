#pragma once
#include <time.h>

#include <algorithm>
#include <vector>

#include "engine/world.h"
#include "net/net_client.h"

struct FrameFigures {  // milliseconds, except for the rate
  double busyMedian, busy99, processor, framesPerSecond, frame;
};

// What the frames of a server cost its process.
class FrameMeter {
 public:
  explicit FrameMeter(double seconds) { busy.reserve(size_t(seconds * 130)); }

  // `passed`: since the frame before; `milliseconds`: that this one took.
  void Add(double passed, double milliseconds) {
    if (busy.empty())
      processorBefore = ProcessorSeconds();
    else
      seconds += passed;
    busy.push_back(milliseconds);
  }
  double Seconds() const { return seconds; }

  FrameFigures Figures() {
    const double count = double(busy.size() - 1);
    const double processor = ProcessorSeconds() - processorBefore;
    std::sort(busy.begin(), busy.end());
    return {busy[busy.size() / 2], busy[busy.size() * 99 / 100], processor * 1000 / count,
            count / seconds, seconds * 1000 / count};
  }

 private:
  static double ProcessorSeconds() {
    timespec now;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return double(now.tv_sec) + double(now.tv_nsec) / 1e9;
  }

  std::vector<double> busy;
  double seconds = 0, processorBefore = 0;
};

// The sum of what each client's network answers. A client is anything with a world.
template <class Clients, class Ask>
uint64_t SumOf(const Clients& clients, Ask&& ask) {
  uint64_t sum = 0;
  for (auto& client : clients) {
    WorldScope scope(client->world);
    sum += ask(NetClient::Current());
  }
  return sum;
}
