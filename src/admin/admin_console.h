#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/component.h"
#include "engine/process.h"

class Connection;

// Takes administrators' commands as lines on the server's standard input and answers in its log.
// A new command is a row of the table in the .cpp file and the function that the row names.
class DedicatedServerConsole : public Component {
 public:
  static void EnsureExists();

  void ProcessCommand(std::string_view line);

  void OnStart() override;
  void OnUpdate() override;

 private:
  using Words = std::vector<std::string>;  // of a line; the command comes first
  struct Command;
  static const std::vector<Command> commands;

  // An online player by name, in any case; none if there is no such.
  Connection* FindPlayerConnection(std::string_view username) const;

  void ShowHelp(const Words& words);
  void BanPlayer(const Words& words);
  void UnbanPlayer(const Words& words);

  std::optional<LineReader> input;
};
