/*
 * Feeds command lines to the server console and compares what it logs in reply. The fixture tests
 * run against a game server with players logged in, and their commands change its state for those
 * that follow. The last test swaps the standard input of the whole process for a pipe and puts it
 * back at the end.
 */
#include "admin/admin_console.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <thread>

#include "combat/player_health.h"
#include "engine/clock.h"
#include "engine/log.h"
#include "engine/world.h"
#include "player/player_inventory.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

namespace {

// Collects whatever is logged while the command runs, the echo of the line included, so a log line
// from elsewhere would show up as an answer too.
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
  // The echo repeats the line as typed, while the command is found without its leading dashes and
  // in any case. A blank line gets no echo at all, and "---" leaves an empty command name.
  const std::pair<std::string, Lines> cases[] = {
      {"   ", {}},
      {"--BAN bob 2", {"> --BAN bob 2", banUsage}},
      {"unban", {"> unban", "Usage: unban [username]"}},
      {"Kick bob", {"> Kick bob", "Player not found: bob"}},
      {"jump bob", {"> jump bob", "Unknown command: jump", "Type 'help' for list of commands."}},
      {"---", {"> ---", "Unknown command: ", "Type 'help' for list of commands."}},
      {"ban bob 2 cheating", {"> ban bob 2 cheating", "BAN FAILED: bob can still log in."}},
  };
  for (const auto& [line, answers] : cases) EXPECT_EQ(Answers(line), answers) << line;

  // A dash, a capital and a surplus word still lead to the help, which must list the command
  // exactly once.
  const Lines help = Answers("-Help now");
  EXPECT_EQ(std::ranges::count(help, "unban [username]                  - Unban a player"), 1);
}

class ConsoleTest : public GameServerTest {};

TEST_F(ConsoleTest, HelpsAndCorrectsPlayers) {
  LogIn("Anne");
  LogIn("bob");
  // The order matters, as each case meets what the earlier ones left. Gold begins at 50000000,
  // goes to 50001000 and then stops at 0 instead of below, whereas experience may fall to -5.
  // Level 15 is cut to 10 and speed 50 to 10. Ending god mode brings back 15000 hit points
  // although the maximum was set to 1 before. A coordinate that isn't a number becomes 0.
  const std::pair<const char*, const char*> cases[] = {
      {"givegold anne 1000", "GOLD: anne +1000 -> Total: 50001000"},
      {"addgold anne -2147483648", "GOLD: anne -2147483648 -> Total: 0"},
      {"givegold anne much", "Invalid amount."},
      {"givepearls anne -1", "PEARLS: anne -1 -> Total: 49999999"},
      {"giveexp anne -5", "EXP: anne +-5 -> Total: -5"},
      {"giveep anne 0", "ELITE POINTS: anne +0 -> Total: 0"},
      {"setlevel anne 15", "LEVEL: anne 1 -> 10"},
      {"setlevel carol 15", "Player not found: carol"},
      {"addquest anne active Tropical Leviathan 1",
       "QUEST ADD FAILED: anne active Tropical Leviathan +1 -> Quest not found. Use quest "
       "id/title, active, or an active objective name."},
      {"sethp anne 5000", "SET HP: anne -> 5000/15000"},
      {"heal anne", "HEALED: anne -> 15000/15000"},
      {"setmaxhp anne 0", "SET MAX HP: anne -> 1/1"},
      {"godmode anne", "GOD MODE ON: anne (HP set to 999999)"},
      {"godmode ANNE", "GOD MODE OFF: ANNE (HP restored to 15000/15000)"},
      {"respawn anne", "anne is not dead."},
      {"setplayerspeed anne 50", "SPEED: anne -> x10.00"},
      {"teleport anne 1-3", "Unknown map: 1-3"},
      {"tp anne 2-1 301 oops", "TELEPORTED: anne -> 2-1 (301,0)"},
      {"tpto bob carol", "Target player not found: carol"},
      {"setgold 0", "Max Gold/Second set to: 0"},
      {"setgold -1", "It can't be below 0."},
      {"setspeed -0.5", "It can't be below 0."},
  };
  // Only the last line is compared, since the echo comes before it.
  for (const auto& [line, answer] : cases) EXPECT_EQ(Answers(line).back(), answer) << line;
  // The tp case above has left anne on 2-1, so bob must turn up there.
  Answers("tpto bob anne");
  EXPECT_EQ(ServerShip("bob")->Get<MapZoneManager>()->currentMapId, "2-1");
  Answers("kill anne");
  EXPECT_EQ(Answers("tpto bob anne").back(), "anne is sunk.");
}

TEST_F(ConsoleTest, RespawnLeadsBackToSea) {
  const TestPlayer& anne = LogIn("anne");
  auto* inventory = ServerShip("anne")->Get<PlayerInventory>();
  inventory->AddEquipment("equip_armor", 5);
  // The armour is switched on to show that the kill command gets past it.
  inventory->armorActive = true;
  Answers("kill anne");
  auto* health = ServerShip("anne")->Get<PlayerHealth>();
  EXPECT_TRUE(health->isDead) << "armour is of no use";
  // Gives the sunk ship the time to be moved to Revor, from where the respawn has to bring it back
  // to 1-1 with full hit points.
  StepFor(5);
  EXPECT_EQ(ServerShip("anne")->Get<MapZoneManager>()->currentMapId, "Revor");
  Answers("respawn anne");
  EXPECT_FALSE(health->isDead);
  EXPECT_EQ(health->hp, 15000);
  EXPECT_EQ(ServerShip("anne")->Get<MapZoneManager>()->currentMapId, "1-1");
  // The server's state has changed at once, but the message needs a few steps to reach the client.
  StepFor(0.2);
  EXPECT_TRUE(anne.WasTold("Respawn successful!")) << "the window of the sunk stays open";
}

TEST_F(ConsoleTest, ListsWhatGoesOn) {
  LogIn("Anne");
  // Looks for a part of a line, as the lists carry more than what is checked here.
  const auto has = [](const std::vector<std::string>& lines, std::string_view text) {
    return std::ranges::any_of(lines, [&](auto& line) { return line.find(text) != line.npos; });
  };
  const auto players = Answers("list");
  // The list shows the name as it was given at login, while the commands find the player by "anne"
  // too.
  EXPECT_TRUE(has(players, "[1] Anne (ID:1) | ONLINE | Map:1-1 | Gold:50000000"));
  EXPECT_EQ(players.back(), "Total: 1 players (online=1, offline=0)");
  EXPECT_TRUE(has(Answers("info anne"), "Level: 1"));
  EXPECT_TRUE(has(Answers("stats"), "Logged In: 1"));
  EXPECT_TRUE(has(Answers("mapstats"),
                  "[1-1] players=1 offline=0 npc=0 animals=0 glitters=0 -> "
                  "NPC ACTIVE"));
  EXPECT_TRUE(has(Answers("quests anne"), "[0] id=quest_1_1 | "));
}

TEST(AdminConsole, ObeysStandardInputUntilItEnds) {
  int input[2];
  ASSERT_EQ(pipe(input), 0);
  // Keeps a second descriptor of the real standard input, without which it could not be put back
  // after the test.
  const int original = dup(0);
  dup2(input[0], 0);

  LogCapture log;
  World world;
  WorldScope scope(world);
  Object& console = world.Create("Console");
  console.Add<DedicatedServerConsole>();
  // Lets the console start before anything is typed.
  world.Step(0.1);
  // The empty line and the one with a single space must give no echo. "second" has no line break,
  // so only the end of the input completes it.
  const std::string_view typed = "first \n \nsecond";
  ASSERT_EQ(write(input[1], typed.data(), typed.size()), ssize_t(typed.size()));
  // This is the only writing end, so closing it is what lets the reader see the end of the input.
  close(input[1]);
  // The input arrives in real time and not in world time, hence the sleep beside each step. The
  // loop stops as soon as the last line is echoed and gives up after 5000 rounds, at least five
  // seconds.
  for (int i = 0; i < 5000 && !log.Contains("> second"); ++i) {
    world.Step(0.001);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  std::vector<std::string> echoes;
  for (const auto& line : log.Lines())
    if (line.text.starts_with("> ")) echoes.push_back(line.text);
  EXPECT_EQ(echoes, (std::vector<std::string>{"> first", "> second"}));

  // Taking the console down must not hang on its reader. Real time is measured here, as world time
  // would not show a wait.
  const Stopwatch watch;
  world.Destroy(&console);
  world.Step(0.1);
  EXPECT_LT(watch.Seconds(), 1);
  dup2(original, 0);
  close(original);
  close(input[0]);
}

}  // namespace
