#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/text.h"

// Log lines of any thread come out whole. Never log SQL parameters, hashes, tokens or message
// bodies.

enum class LogKind { Plain, Warning, Error };
void WriteLog(LogKind kind, std::string_view text);

// Log("player ", id, " left"): the parts may be text, numbers and bools.
template <class... Parts>
void Log(const Parts&... parts) {
  WriteLog(LogKind::Plain, Concat(parts...));
}
template <class... Parts>
void LogWarning(const Parts&... parts) {
  WriteLog(LogKind::Warning, Concat(parts...));
}
template <class... Parts>
void LogError(const Parts&... parts) {
  WriteLog(LogKind::Error, Concat(parts...));
}

// A line on standard output just as it stands, for figures that other programs read.
void PrintLine(std::string_view text);

// While it lives, every thread's lines go here instead of the output. The innermost one gets them.
class LogCapture {
 public:
  struct Line {
    LogKind kind;
    std::string text;
  };

  LogCapture();
  ~LogCapture();
  LogCapture(const LogCapture&) = delete;

  std::vector<Line> Lines() const;
  int Count(std::string_view part) const;  // lines that contain it
  bool Contains(std::string_view part) const { return Count(part) > 0; }

 private:
  friend void WriteLog(LogKind, std::string_view);
  friend void PrintLine(std::string_view);
  std::vector<Line> lines;
  LogCapture* outer;
};
