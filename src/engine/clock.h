#pragma once
#include <cstdint>
#include <optional>
#include <string>

// The calendar clock, as Unix time. Frames and waits use their world's own clock instead.
int64_t UtcSeconds();
int64_t UtcMilliseconds();

// Tests jump over hours and days with it; the whole program's calendar clock moves.
void ShiftUtc(int64_t seconds);

inline constexpr char DayMonthYear[] = "%d/%m/%Y";          // 31/12/2024
inline constexpr char YearMonthDay[] = "%Y-%m-%d";          // 2024-12-31
inline constexpr char DateAndTime[] = "%Y-%m-%d %H:%M:%S";  // 2024-12-31 23:59:59
std::string FormatLocalTime(int64_t utcSeconds, const char* format);
std::string FormatUtcTime(int64_t utcSeconds, const char* format);

// Measures time on a steady clock, on any thread. It starts when it is made.
class Stopwatch {
 public:
  Stopwatch() { Restart(); }
  void Restart();
  double Seconds() const;
  double Milliseconds() const { return Seconds() * 1000; }

 private:
  int64_t startedAt;
};

// Keeps a line that somebody outside may cause thousands of times from filling the log:
//   if (complaint.IsDue()) LogWarning(...);
// For threads without a world; on the main thread a Cooldown does it.
class OncePerSecond {
 public:
  bool IsDue() {
    if (last && last->Seconds() < 1) return false;
    last.emplace();
    return true;
  }

 private:
  std::optional<Stopwatch> last;
};
