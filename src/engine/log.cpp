/*
 * Sends log lines to standard output or standard error, or into the innermost living LogCapture.
 * One mutex guards both the output and the chain of captures, so lines of different threads do not
 * mix.
 */
#include "engine/log.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <mutex>
#include <utility>

#include "engine/clock.h"

namespace {
constinit std::mutex mutex;  // ready before any other static may log
LogCapture* capture = nullptr;

void Write(int file, std::string_view text) {
  // write may take only part of the text, so the rest is tried again. After an interruption
  // written is -1, which counts as 0 bytes, and the same text is retried; other errors drop the
  // line.
  while (!text.empty()) {
    ssize_t written = write(file, text.data(), text.size());
    if (written < 0 && errno != EINTR) return;
    text.remove_prefix(size_t(std::max<ssize_t>(written, 0)));
  }
}
}  // namespace

void WriteLog(LogKind kind, std::string_view text) {
  std::lock_guard lock(mutex);
  if (capture) {
    capture->lines.push_back({kind, std::string(text)});
    return;
  }
  const char* mark = kind == LogKind::Error     ? " ERROR "
                     : kind == LogKind::Warning ? " WARNING "
                                                : " ";
  Write(kind == LogKind::Plain ? STDOUT_FILENO : STDERR_FILENO,
        Concat(FormatLocalTime(UtcSeconds(), DateAndTime), mark, text, '\n'));
}

void PrintLine(std::string_view text) {
  std::lock_guard lock(mutex);
  if (capture)
    capture->lines.push_back({LogKind::Plain, std::string(text)});
  else
    Write(STDOUT_FILENO, Concat(text, '\n'));
}

LogCapture::LogCapture() {
  std::lock_guard lock(mutex);
  // Captures form a stack through outer, so they must end in the reverse order of their creation.
  outer = std::exchange(capture, this);
}

LogCapture::~LogCapture() {
  std::lock_guard lock(mutex);
  capture = outer;
}

std::vector<LogCapture::Line> LogCapture::Lines() const {
  // Other threads may still be adding lines, so the copy is made under the lock.
  std::lock_guard lock(mutex);
  return lines;
}

int LogCapture::Count(std::string_view part) const {
  std::lock_guard lock(mutex);
  return int(std::count_if(lines.begin(), lines.end(), [&](const Line& line) {
    return line.text.find(part) != std::string::npos;
  }));
}
