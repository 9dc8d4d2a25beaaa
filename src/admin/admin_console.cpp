#include "admin/admin_console.h"

#include <algorithm>
#include <vector>

#include "admin/ban_list.h"
#include "engine/log.h"
#include "engine/numbers.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "world/ship_identity.h"

static const Registered<DedicatedServerConsole> registered;

using Words = std::vector<std::string>;  // of a line; the command comes first

static void ShowHelp(const Words&);

static void BanPlayer(const Words& words) {
  const std::string& name = words[1];
  const int days = ParseNumber<int>(words[2]).value_or(0);
  std::string reason = words[3];
  for (size_t i = 4; i < words.size(); ++i) reason += ' ' + words[i];

  BanSystem::BanPlayer(name, reason, days, "ConsoleAdmin", [=](bool stored) {
    if (Connection* player = DedicatedServerConsole::FindPlayerConnection(name)) player->Close();
    if (stored)
      Log("BANNED: ", name, " for ", BanSystem::DurationText(days), ". Reason: ", reason);
    else
      LogError("BAN FAILED: ", name, " can still log in.");
  });
}

static void UnbanPlayer(const Words& words) {
  BanSystem::UnbanPlayer(words[1], "ConsoleAdmin", [name = words[1]](bool worked) {
    if (worked)
      Log("UNBANNED: ", name);
    else
      LogError("UNBAN FAILED: ", name, " is as banned as before.");
  });
}

// The arguments stand in brackets. A line that lacks one of them is answered with the usage.
struct ConsoleCommand {
  std::string_view section, name, arguments, description;
  void (*run)(const Words& words);
};

static const ConsoleCommand commands[] = {
    {"General", "help", "", "Show this help", ShowHelp},
    {"Moderation", "ban", "[username] [days] [reason]", "Ban a player (0=permanent)", BanPlayer},
    {"Moderation", "unban", "[username]", "Unban a player", UnbanPlayer},
};

static void ShowHelp(const Words&) {
  Log("=== AVAILABLE COMMANDS ===");
  std::string_view section;
  for (const ConsoleCommand& command : commands) {
    if (command.section != section) {
      if (!section.empty()) Log("");
      section = command.section;
      Log("--- ", section, " ---");
    }
    std::string synopsis = Concat(command.name, ' ', command.arguments);
    synopsis.resize(std::max<size_t>(synopsis.size(), 34), ' ');
    Log(synopsis, "- ", command.description);
  }
  Log("==========================");
}

void DedicatedServerConsole::OnStart() {
  input.emplace();
  const std::string rule(43, '=');
  Log(rule);
  Log("DEDICATED SERVER CONSOLE ACTIVE");
  Log(rule);
  Log("Type commands directly in this console:");
  Log("  help - Show all commands");
  Log("  ban [username] [days] [reason] - Ban a player");
  Log(rule);
}

void DedicatedServerConsole::OnUpdate() {
  auto line = input->Take();
  if (!line) return;
  const int64_t start = ServerSpikeDiagnostics::BeginSample();
  int processed = 0;
  for (; line; line = input->Take(), ++processed) ProcessCommand(Trim(*line));
  ServerSpikeDiagnostics::RecordSample("Console.ProcessCommands", start,
                                       Concat("processed=", processed), processed);
}

void DedicatedServerConsole::ProcessCommand(std::string_view line) {
  Words words;
  for (size_t at = 0; (at = line.find_first_not_of(' ', at)) != line.npos;) {
    const size_t end = std::min(line.find(' ', at), line.size());
    words.emplace_back(line.substr(at, end - at));
    at = end;
  }
  if (words.empty()) return;
  const int64_t start = ServerSpikeDiagnostics::BeginSample();
  Log("> ", line);

  std::string& name = words[0];
  name = ToLower(name.erase(0, name.find_first_not_of('-')));
  const auto command = std::ranges::find(commands, name, &ConsoleCommand::name);
  if (command == std::end(commands)) {
    Log("Unknown command: ", name);
    Log("Type 'help' for list of commands.");
  } else if (words.size() <= size_t(std::ranges::count(command->arguments, '['))) {
    Log("Usage: ", name, ' ', command->arguments);
  } else {
    command->run(words);
  }
  ServerSpikeDiagnostics::RecordSample("Console.Command", start, Concat("cmd=", name), 1);
}

Connection* DedicatedServerConsole::FindPlayerConnection(std::string_view username) {
  Connection* found = nullptr;
  NetServer::Current().ForEachConnection([&](Connection& connection) {
    const NetIdentity* player = connection.Player();
    const auto* ship = player ? player->Get<ShipIdentity>() : nullptr;
    if (!found && ship && EqualsIgnoreCase(ship->playerName, username)) found = &connection;
  });
  return found;
}
