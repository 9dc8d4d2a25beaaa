/*
 * Turns lines typed at the server into calls of command handlers. OnStart() opens the input, and
 * OnUpdate() takes each waiting line and hands it to ProcessCommand(), which splits it into words,
 * looks the first one up in a table, checks the number of words and runs the handler. Answers go
 * to the log. The help text is a table of its own, so a new command needs an entry in both to be
 * listed. FindPlayerConnection() gets from a typed name to a connected player.
 */
#include "admin/admin_console.h"

#include <algorithm>
#include <vector>

#include "admin/console_commands.h"
#include "engine/log.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "world/ship_identity.h"

static const Registered<DedicatedServerConsole> registered;

// Declared ahead because the table below names it, while its body stands after the help text.
static void ShowHelp(const Words&);

// A line with fewer words than that, its own name included, is answered with the usage.
struct ConsoleCommand {
  std::string_view names;  // one blank between them
  size_t words;
  std::string_view usage;
  void (*run)(const Words& words);

  // The blanks around both sides let only whole names match: "tp" is found in " teleport tp ", but
  // "tele" is not. "players list" answers to "players" and to "list".
  bool IsCalled(std::string_view name) const {
    return !name.empty() && Concat(' ', names, ' ').find(Concat(' ', name, ' ')) != names.npos;
  }
};

// The first entry that matches wins, so a name should stand in one entry only. Where one word is
// enough the usage may be empty, since a line that gets this far has at least one. Two entries may
// share a handler, as givegold and addgold do.
static const ConsoleCommand commands[] = {
    {"help", 1, "", ShowHelp},
    {"players list", 1, "", ListPlayers},
    {"info", 2, "info [username]", ShowPlayerInfo},
    {"stats", 1, "", ShowServerStats},
    {"mapstats", 1, "", ShowMapStats},
    {"kick", 2, "kick [username]", KickPlayer},
    {"kickall", 1, "", KickAll},
    {"ban", 4, "ban [username] [days] [reason]", BanPlayer},
    {"unban", 2, "unban [username]", UnbanPlayer},
    {"givegold", 3, "givegold [username] [amount]", GiveGold},
    {"addgold", 3, "addgold [username] [amount] (negative to remove)", GiveGold},
    {"givepearls", 3, "givepearls [username] [amount]", GivePearls},
    {"giveexp", 3, "giveexp [username] [amount]", GiveExp},
    {"giveep giveelitepoints", 3, "giveelitepoints [username] [amount]", GiveElitePoints},
    {"quests questlist listquests", 2, "quests [username]", ListPlayerQuests},
    {"addquest questadd addquestprogress", 4,
     "addquest [username] [questId|active] [objective|npcName|all] [amount]\n"
     "Examples: addquest kelvo active Trankus 1 | addquest kelvo quest_1_3 kill1 10 | "
     "addquest kelvo active all 10",
     AddQuestProgress},
    {"setlevel", 3, "setlevel [username] [level]", SetLevel},
    {"sethp", 3, "sethp [username] [hp]", SetPlayerHp},
    {"setmaxhp", 3, "setmaxhp [username] [maxhp]", SetPlayerMaxHp},
    {"heal", 2, "heal [username]", HealPlayer},
    {"kill", 2, "kill [username]", KillPlayer},
    {"respawn", 2, "respawn [username]", RespawnPlayer},
    {"godmode", 2, "godmode [username]", ToggleGodMode},
    {"setplayerspeed", 3, "setplayerspeed [username] [multiplier]", SetPlayerSpeed},
    {"teleport tp", 3, "teleport [username] [mapId] (opt: x y)", TeleportPlayer},
    {"teleportto tpto", 3, "teleportto [username] [targetUsername]", TeleportPlayerTo},
    {"anticheat ac", 1, "", ShowAntiCheat},
    {"autokick", 1, "", ToggleAutoKick},
    {"setspeed", 2, "setspeed [value]", SetMaxSpeed},
    {"setgold", 2, "setgold [value]", SetMaxGold},
};

// Not every name of a command is told.
static constexpr std::pair<std::string_view, std::string_view> help[] = {
    {"--- General ---", ""},
    {"help", "Show this help"},
    {"players", "List online/offline players"},
    {"info [username]", "Full player info"},
    {"stats", "Server performance stats"},
    {"mapstats", "Map player counts & NPC sleep status"},
    {"--- Moderation ---", ""},
    {"kick [username]", "Kick a player"},
    {"kickall", "Kick all players"},
    {"ban [username] [days] [reason]", "Ban a player (0=permanent)"},
    {"unban [username]", "Unban a player"},
    {"--- Economy ---", ""},
    {"givegold [username] [amount]", "Give gold (negative to remove)"},
    {"givepearls [username] [amount]", "Give pearls (negative to remove)"},
    {"giveexp [username] [amount]", "Give EXP"},
    {"giveep [username] [amount]", "Give Elite Points"},
    {"quests [username]", "List quest ids and progress"},
    {"addquest [user] [quest|active] [obj|npc|all] [amount]", "Add quest progress"},
    {"--- Level & Stats ---", ""},
    {"setlevel [username] [level]", "Set player level (1-10)"},
    {"sethp [username] [hp]", "Set player HP"},
    {"setmaxhp [username] [maxhp]", "Set player Max HP"},
    {"heal [username]", "Full heal a player"},
    {"kill [username]", "Kill a player"},
    {"respawn [username]", "Force respawn dead player"},
    {"godmode [username]", "Toggle god mode (999999 HP)"},
    {"setplayerspeed [username] [mult]", "Set speed multiplier"},
    {"--- Teleport ---", ""},
    {"tp [username] [mapId] (x y)", "Teleport to map"},
    {"tpto [username] [targetUser]", "Teleport to another player"},
    {"--- Anti-Cheat ---", ""},
    {"anticheat", "Show anti-cheat settings"},
    {"autokick", "Toggle auto-kick on/off"},
    {"setspeed [value]", "Set max speed threshold"},
    {"setgold [value]", "Set max gold/second"},
};

static void ShowHelp(const Words&) {
  Log("=== AVAILABLE COMMANDS ===");
  for (const auto& [synopsis, description] : help) {
    if (!description.empty()) {
      // Brings the descriptions into one column: "help" gets 30 blanks after its 4 characters.
      // From 33 characters on it is one blank, and the limit keeps the unsigned subtraction from
      // wrapping around.
      const std::string blanks(34 - std::min<size_t>(synopsis.size(), 33), ' ');
      Log(synopsis, blanks, "- ", description);
    } else {
      // A row without a description is a heading. Each gets an empty line above it, except the
      // first.
      if (synopsis != help[0].first) Log("");
      Log(synopsis);
    }
  }
  Log("==========================");
}

void DedicatedServerConsole::OnStart() {
  // The reader exists only from here on, and OnUpdate() uses it without asking, so OnStart() has
  // to come first.
  input.emplace();
  const std::string rule(43, '=');
  Log(rule);
  Log("DEDICATED SERVER CONSOLE ACTIVE");
  Log(rule);
  Log("Type commands directly in this console:");
  Log("  help - Show all commands");
  Log("  players - List online/offline players");
  Log("  kick [username] - Kick a player");
  Log("  ban [username] [days] [reason] - Ban a player");
  Log("  givegold [username] [amount] - Give gold");
  Log("  givepearls [username] [amount] - Give pearls");
  Log("  giveexp [username] [amount] - Give EXP");
  Log("  quests [username] - List player quest ids and progress");
  Log("  addquest [username] [questId|active] [objective|npcName] [amount] - Add quest progress");
  Log("  teleport [username] [mapId] - Teleport player");
  Log("  info [username] - Full player info");
  Log(rule);
}

void DedicatedServerConsole::OnUpdate() {
  auto line = input->Take();
  // Frames without input end here, before a sample is begun, and leave nothing in the diagnostics.
  if (!line) return;
  const int64_t start = ServerSpikeDiagnostics::BeginSample();
  int processed = 0;
  // Works off all waiting lines in the same frame, so a long pasted list of commands lengthens
  // that frame.
  for (; line; line = input->Take(), ++processed) ProcessCommand(Trim(*line));
  ServerSpikeDiagnostics::RecordSample("Console.ProcessCommands", start,
                                       Concat("processed=", processed), processed);
}

void DedicatedServerConsole::ProcessCommand(std::string_view line) {
  Words words;
  // Runs of blanks count as one gap, so "kick   kelvo" gives two words. Without a further blank
  // find() returns npos, which min() turns into the end of the line.
  for (size_t at = 0; (at = line.find_first_not_of(' ', at)) != line.npos;) {
    const size_t end = std::min(line.find(' ', at), line.size());
    words.emplace_back(line.substr(at, end - at));
    at = end;
  }
  if (words.empty()) return;
  const int64_t start = ServerSpikeDiagnostics::BeginSample();
  Log("> ", line);

  std::string& name = words[0];
  // Leading dashes and capitals don't matter: "--Kick" becomes "kick". A word of dashes alone
  // becomes empty and matches no command. The name is changed within words, so the handler sees
  // this form, while the arguments stay as typed.
  name = ToLower(name.erase(0, name.find_first_not_of('-')));
  const auto command = std::ranges::find_if(
      commands, [&](const ConsoleCommand& each) { return each.IsCalled(name); });
  if (command == std::end(commands)) {
    Log("Unknown command: ", name);
    Log("Type 'help' for list of commands.");
  } else if (words.size() < command->words) {
    // "ban kelvo 3" has three words and needs four, so it ends here. Further words are no error
    // and go to the handler.
    Log("Usage: ", command->usage);
  } else {
    command->run(words);
  }
  // Reached by unknown and incomplete commands too, so they are measured like the others.
  ServerSpikeDiagnostics::RecordSample("Console.Command", start, Concat("cmd=", name), 1);
}

Connection* DedicatedServerConsole::FindPlayerConnection(std::string_view username) {
  Connection* found = nullptr;
  // The visit goes through all connections, and the test of found keeps the first match. A
  // connection without a player or without a ship's identity is passed over.
  NetServer::Current().ForEachConnection([&](Connection& connection) {
    const NetIdentity* player = connection.Player();
    const auto* ship = player ? player->Get<ShipIdentity>() : nullptr;
    if (!found && ship && EqualsIgnoreCase(ship->playerName, username)) found = &connection;
  });
  return found;
}
