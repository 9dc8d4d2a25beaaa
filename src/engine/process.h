#pragma once
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

// What the program asks of the system it runs on.

struct ProcessFigures {
  double processorSeconds = 0;                // of all threads since the start
  int64_t workingSet = 0, privateMemory = 0;  // bytes
  int threads = 0;
};
ProcessFigures ReadProcessFigures();  // figures that the system does not tell stay 0

// Folders of the user who runs the program, without a slash at the end. They exist after the call.
std::string DataDirectory();    // log files and the like
std::string ConfigDirectory();  // settings

// Reads lines from standard input (or another open file) on a thread of its own, until the input
// ends or the reader is destroyed, which takes a moment at most.
class LineReader {
 public:
  explicit LineReader(int file = 0);
  ~LineReader();

  std::optional<std::string> Take();  // the oldest line not taken yet

 private:
  void Read(int file, std::stop_token stop);

  std::mutex mutex;
  std::deque<std::string> lines;
  std::jthread thread;
};
