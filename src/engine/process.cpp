/*
 * Asks Linux for the process's resource use, for the user's folders and for lines of input. The
 * figures come from getrusage and from two files below /proc, the folders from XDG variables with
 * the home directory as fallback. A LineReader's thread polls its file, cuts the bytes into lines
 * and queues them under a mutex; Take hands out the front of that queue and returns at once when
 * it is empty.
 */
#include "engine/process.h"

#include <poll.h>
#include <pwd.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <utility>

#include "engine/log.h"

namespace {
// A relative path in the variable counts as unset. With no XDG_DATA_HOME and HOME=/home/me the
// result is /home/me/.local/share/tidewake. If the folder cannot be created, the path is returned
// all the same and only the log tells.
std::string UserDirectory(const char* variable, const char* usualPlace) {
  std::string folder;
  if (const char* chosen = getenv(variable); chosen && *chosen == '/') {
    folder = chosen;
  } else {
    const char* home = getenv("HOME");
    if (!home || !*home) {
      const passwd* user = getpwuid(getuid());
      home = user ? user->pw_dir : ".";
    }
    folder = Concat(home, usualPlace);
  }
  folder += "/tidewake";
  std::error_code error;
  std::filesystem::create_directories(folder, error);
  if (error) LogWarning("Cannot create ", folder, ": ", error.message());
  return folder;
}
}  // namespace

ProcessFigures ReadProcessFigures() {
  ProcessFigures figures;
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  figures.processorSeconds = double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
                             double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) * 1e-6;

  // The file counts in pages, so with pages of 4096 bytes, 500 resident and 200 shared ones give a
  // working set of 2048000 and private memory of 1228800. If one number cannot be read, both
  // figures stay 0.
  int64_t total = 0, resident = 0, shared = 0;
  if (std::ifstream("/proc/self/statm") >> total >> resident >> shared) {
    int64_t page = sysconf(_SC_PAGESIZE);
    figures.workingSet = resident * page;
    figures.privateMemory = (resident - shared) * page;
  }
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    if (word == "Threads:") {
      status >> figures.threads;
      break;
    }
  }
  return figures;
}

std::string DataDirectory() { return UserDirectory("XDG_DATA_HOME", "/.local/share"); }
std::string ConfigDirectory() { return UserDirectory("XDG_CONFIG_HOME", "/.config"); }

// The thread is the last member of the class: the mutex and the queue exist before it starts, and
// its destructor asks it to stop and joins it before they go.
LineReader::LineReader(int file)
    : thread([this, file](std::stop_token stop) { Read(file, stop); }) {}
LineReader::~LineReader() = default;

std::optional<std::string> LineReader::Take() {
  std::lock_guard lock(mutex);
  if (lines.empty()) return {};
  std::string line = std::move(lines.front());
  lines.pop_front();
  return line;
}

void LineReader::Read(int file, std::stop_token stop) {
  // A program in the background of a terminal must not read there. With this signal it would be
  // stopped for trying; without it, reading fails until the program is in the foreground again.
  sigset_t background;
  sigemptyset(&background);
  sigaddset(&background, SIGTTIN);
  pthread_sigmask(SIG_BLOCK, &background, nullptr);

  std::string line;
  auto finishLine = [&] {
    std::lock_guard lock(mutex);
    lines.push_back(std::exchange(line, {}));
  };
  while (!stop.stop_requested()) {
    pollfd input{file, POLLIN, 0};
    if (poll(&input, 1, 100) <= 0) continue;  // looks up now and then whether it shall end
    char buffer[4096];
    ssize_t size = read(file, buffer, sizeof buffer);
    // In the background poll may report input at once while read fails with EIO, so without this
    // pause the loop would spin.
    if (size < 0 && errno == EIO) std::this_thread::sleep_for(std::chrono::milliseconds(100));
    if (size < 0 && (errno == EINTR || errno == EAGAIN || errno == EIO)) continue;
    if (size <= 0) break;
    for (char c : std::string_view(buffer, size_t(size))) {
      if (c == '\n')
        finishLine();
      else
        line += c;
    }
  }
  // Input may end without a newline; the rest still counts as a line.
  if (!line.empty()) finishLine();
}
