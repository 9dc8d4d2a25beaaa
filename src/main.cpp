/*
 * Starts the game as a server, a load-test client or a windowed client, depending on the command
 * line. Role checks the flags, and a server also proves that its database answers, before a World
 * is made. Run then loads the scenes for that role and stays in the loop until the game quits.
 * What goes wrong at startup is thrown as an exception, which main prints before it returns 1.
 */
#include <exception>
#include <iostream>

#include "client/shell/game_keybinds.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/frame_pacer.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/worker_pool.h"
#include "engine/world.h"
#include "persistence/database.h"
#include "persistence/database_manager.h"
#include "persistence/database_settings.h"

namespace {
// The kind decides whether the argument after the flag belongs to it or is read as the next flag.
struct Flag {
  std::string_view name;
  enum { Alone, MayHaveValue, HasValue } kind;
};
constexpr Flag flags[] = {
    {"-headless", Flag::Alone},
    {"-port", Flag::HasValue},
    {"-server", Flag::HasValue},
    // Of a server that many load-test clients join from one address.
    {"-allowLoadBots", Flag::MayHaveValue},
    {"-loadtest", Flag::MayHaveValue},
    // Of a load-test client.
    {"-loadbot", Flag::Alone},
    {"-botIndex", Flag::MayHaveValue},
    {"-transport", Flag::HasValue},
    {"-username", Flag::HasValue},
    {"-userPrefix", Flag::HasValue},
    {"-password", Flag::HasValue},
    {"-autoRegister", Flag::MayHaveValue},
    {"-attack", Flag::MayHaveValue},
    {"-moveInterval", Flag::HasValue},
    {"-moveRadius", Flag::HasValue},
    {"-targetFps", Flag::HasValue},
};

// Ignores case but returns the table's entry, so callers can compare flag.name with the spelling
// there: "-HEADLESS" gives "-headless".
const Flag& FlagNamed(const std::string& name) {
  for (const Flag& flag : flags)
    if (EqualsIgnoreCase(flag.name, name)) return flag;
  std::string known;
  for (const Flag& flag : flags) known += Concat(' ', flag.name);
  throw std::runtime_error(Concat("Unknown flag \"", name, "\". There are:", known));
}

// Accepts 0 to 65535; "65536", "-1" and "abc" are refused.
void CheckPort(const std::string& port) {
  const auto number = ParseNumber<int>(port);
  if (!number || *number < 0 || *number > 65535)
    throw std::runtime_error(Concat('"', port, "\" is no port: it takes a number up to 65535."));
}

// What the program was asked to be. The flags themselves are read where they matter.
struct Role {
  explicit Role(const std::vector<std::string>& arguments) {
    for (size_t i = 0; i < arguments.size(); ++i) {
      const Flag& flag = FlagNamed(arguments[i]);
      isHeadless |= flag.name == "-headless";
      // Either flag is enough. "-loadtest" does not count here, so a headless program with it is
      // still a server.
      isLoadTest |= flag.name == "-loadbot" || flag.name == "-botIndex";
      const bool hasNext = i + 1 < arguments.size();
      // Must come before the port check, which reads the next argument without asking whether
      // there is one.
      if (flag.kind == Flag::HasValue && !hasNext)
        throw std::runtime_error(Concat(flag.name, " needs a value."));
      if (flag.name == "-port") CheckPort(arguments[i + 1]);
      // Steps over the value so that it isn't looked up as a flag. In "-attack -1 -headless" the
      // -1 is skipped as a value; in "-attack -headless" nothing is, and -headless is read next.
      if (flag.kind == Flag::HasValue ||
          (flag.kind == Flag::MayHaveValue && hasNext && !IsFlag(arguments[i + 1])))
        ++i;
    }
  }

  bool IsServer() const { return isHeadless && !isLoadTest; }
  std::vector<std::string> Scenes() const {
    if (IsServer()) return {"world", "server"};
    if (isHeadless) return {"world"};
    return {"world", "client"};
  }

  bool isHeadless = false, isLoadTest = false;

 private:
  // A lone "-" counts as a value too.
  static bool IsFlag(const std::string& argument) {  // and not a number below 0
    return argument.size() > 1 && argument[0] == '-' && !ParseNumber<double>(argument);
  }
};

// Goes from the missing setting to the missing database name to a failed connection, so that each
// gets its own message.
void CheckDatabase() {
  const auto connectionString = DatabaseManager::TryGetServerConnectionString();
  if (!connectionString)
    throw std::runtime_error("No database: set GAME_DB_CONNECTION or GAME_DB_CONFIG_PATH.");
  if (DatabaseSettings(*connectionString).database.empty())
    throw std::runtime_error(
        "No database: the connection text names none. It should read "
        "\"Server=...;Port=...;Database=...;User ID=...;Password=...;\".");
  try {
    // Opened only to see whether it can be; it is closed again at the end of this block.
    DatabaseConnection database(*connectionString);
  } catch (const std::exception& error) {
    throw std::runtime_error(Concat("No database: ", error.what()));
  }
}

int Run(const std::vector<std::string>& arguments) {
  const Role role(arguments);
  if (role.IsServer()) CheckDatabase();

  World world({.headless = role.isHeadless,
               .arguments = arguments,
               .settingsFile = role.isHeadless || role.isLoadTest ? "" : UserSettingsFile()});
  // Declared after the world, so it ends before the world is destroyed, also when an exception
  // leaves Run.
  WorldScope scope(world);
  if (!role.isHeadless) {
    Stage::Get().Open(Screen::OpenWindow("Tidewake", 1280, 720));
    GameKeybinds::Get().ApplyStartupWindowMode();
  }
  world.LoadScenes(role.Scenes());
  if (!world.Template("Player")) throw std::runtime_error("The assets lack templates/Player.json.");
  RunUntilQuit(world);
  return world.ExitCode();
}
}  // namespace

int main(int argc, char** argv) {
  // Stays 1 if Run throws.
  int exitCode = 1;
  try {
    exitCode = Run({argv + 1, argv + argc});
  } catch (const std::exception& error) {
    std::cerr << "Tidewake cannot run. " << error.what() << '\n';
  }
  // By now Run has returned or thrown, and its World is gone either way.
  Workers().Drain();
  return exitCode;
}
