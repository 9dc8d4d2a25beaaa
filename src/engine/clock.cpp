/*
 * Reads the system clock for calendar time and the steady clock for stopwatches. ShiftUtc moves
 * only the former, so measured durations are not disturbed by it.
 */
#include "engine/clock.h"

#include <atomic>
#include <chrono>
#include <ctime>

namespace {
// In whole seconds, and atomic because any thread may read the time while another shifts it.
std::atomic<int64_t> shift = 0;

int64_t SteadyNanoseconds() {
  return std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
}

std::string FormatTime(const tm& time, const char* format) {
  char buffer[64];
  // The count that strftime returns becomes the length of the string. It is 0, giving an empty
  // string, when the text and its closing zero do not fit into 64 bytes.
  return {buffer, strftime(buffer, sizeof buffer, format, &time)};
}
}  // namespace

int64_t UtcMilliseconds() {
  using namespace std::chrono;
  return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count() + shift * 1000;
}
int64_t UtcSeconds() { return UtcMilliseconds() / 1000; }
void ShiftUtc(int64_t seconds) { shift += seconds; }

std::string FormatLocalTime(int64_t utcSeconds, const char* format) {
  time_t seconds = utcSeconds;
  tm time{};
  // This form fills the caller's own tm, while plain localtime shares one result among threads.
  localtime_r(&seconds, &time);
  return FormatTime(time, format);
}

std::string FormatUtcTime(int64_t utcSeconds, const char* format) {
  time_t seconds = utcSeconds;
  tm time{};
  gmtime_r(&seconds, &time);
  return FormatTime(time, format);
}

void Stopwatch::Restart() { startedAt = SteadyNanoseconds(); }
double Stopwatch::Seconds() const { return double(SteadyNanoseconds() - startedAt) * 1e-9; }
