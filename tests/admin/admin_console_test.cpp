#include "admin/admin_console.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

#include "engine/clock.h"
#include "engine/log.h"
#include "engine/world.h"

namespace {

std::vector<std::string> Answers(std::string_view line) {
  LogCapture log;
  DedicatedServerConsole::ProcessCommand(line);
  std::vector<std::string> answers;
  for (const auto& entry : log.Lines()) answers.push_back(entry.text);
  return answers;
}

TEST(AdminConsole, ExplainsWhatItDoesNotUnderstand) {
  World world;
  WorldScope scope(world);
  using Lines = std::vector<std::string>;
  const std::string banUsage = "Usage: ban [username] [days] [reason]";
  const std::pair<std::string, Lines> cases[] = {
      {"   ", {}},
      {"--BAN bob 2", {"> --BAN bob 2", banUsage}},
      {"unban", {"> unban", "Usage: unban [username]"}},
      {"Kick bob", {"> Kick bob", "Unknown command: kick", "Type 'help' for list of commands."}},
      {"---", {"> ---", "Unknown command: ", "Type 'help' for list of commands."}},
      {"ban bob 2 cheating", {"> ban bob 2 cheating", "BAN FAILED: bob can still log in."}},
  };
  for (const auto& [line, answers] : cases) EXPECT_EQ(Answers(line), answers) << line;

  const Lines help = Answers("-Help now");
  EXPECT_EQ(std::ranges::count(help, "unban [username]                  - Unban a player"), 1);
}

TEST(AdminConsole, ObeysStandardInputUntilItEnds) {
  int input[2];
  ASSERT_EQ(pipe(input), 0);
  const int original = dup(0);
  dup2(input[0], 0);

  LogCapture log;
  World world;
  WorldScope scope(world);
  Object& console = world.Create("Console");
  console.Add<DedicatedServerConsole>();
  world.Step(0.1);
  const std::string_view typed = "first \n \nsecond";
  ASSERT_EQ(write(input[1], typed.data(), typed.size()), ssize_t(typed.size()));
  close(input[1]);
  for (int i = 0; i < 5000 && !log.Contains("> second"); ++i) {
    world.Step(0.001);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  std::vector<std::string> echoes;
  for (const auto& line : log.Lines())
    if (line.text.starts_with("> ")) echoes.push_back(line.text);
  EXPECT_EQ(echoes, (std::vector<std::string>{"> first", "> second"}));

  const Stopwatch watch;
  world.Destroy(&console);
  world.Step(0.1);
  EXPECT_LT(watch.Seconds(), 1);
  dup2(original, 0);
  close(original);
  close(input[0]);
}

}  // namespace
