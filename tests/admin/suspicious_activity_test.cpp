/*
 * Checks that suspicious lines are held back, written together some five seconds later and
 * completed when the world ends. The log is led into a folder of this process through
 * XDG_DATA_HOME, which has to be set before the logger writes and is put back at the end.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <thread>

#include "admin/suspicious_activity_logger.h"
#include "engine/clock.h"
#include "engine/log.h"
#include "engine/world.h"

namespace {

TEST(SuspiciousActivity, IsWrittenInBatchesAndAtTheEnd) {
  const auto folder =
      std::filesystem::temp_directory_path() / ("tidewake-log-" + std::to_string(getpid()));
  const char* before = std::getenv("XDG_DATA_HOME");
  // Copied, because setenv may invalidate what getenv has returned.
  const std::string previous = before ? before : "";
  setenv("XDG_DATA_HOME", folder.c_str(), true);
  const std::string name =
      "/suspicious_activity_" + FormatLocalTime(UtcSeconds(), YearMonthDay) + ".log";
  const auto written = [&] {
    std::ifstream file(folder.string() + "/tidewake/Logs" + name);
    std::string text;
    // Cuts the 22 characters of the time stamp off, so that the rest can be compared exactly.
    for (std::string line; std::getline(file, line);)
      text += line.substr(std::string_view("[2024-12-31 23:59:59] ").size()) + '\n';
    return text;
  };

  {
    LogCapture log;
    World world;
    WorldScope scope(world);
    // Without a logger the call must do no harm, and its line is absent from the text below.
    SuspiciousActivityLogger::LogBruteForce("nobody listens", 1);
    world.Create("Logger").Add<SuspiciousActivityLogger>();
    world.Step(1);

    SuspiciousActivityLogger::LogSpeedHack("Bob", 7, 12.3456f, 8, 3);
    world.Step(1);
    // A name that looks like a placeholder must come out unchanged.
    SuspiciousActivityLogger::LogPearlManipulation("{0}", 8, 900, 100, 1);
    // 4.9 seconds after the first line nothing is written, and 0.2 later both are.
    world.Step(3.9);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(written(), "");
    world.Step(0.2);
    for (int i = 0; i < 1000 && written().empty(); ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(written(),
              "SPEED_HACK | Player: Bob (ID:7) | Speed: 12.35 (max: 8.00) | Violations: 3\n"
              "PEARL_MANIPULATION | Player: {0} (ID:8) | Gain: 900 (max: 100) | Violations: 1\n");

    // No step follows, so the end of the world at the closing brace must write this line.
    SuspiciousActivityLogger::LogUnban("Bob", "ConsoleAdmin");
  }
  EXPECT_TRUE(written().ends_with("\nUNBAN | Player: Bob | By: ConsoleAdmin\n"));

  previous.empty() ? unsetenv("XDG_DATA_HOME") : setenv("XDG_DATA_HOME", previous.c_str(), true);
  std::filesystem::remove_all(folder);
}

}  // namespace
