#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "engine/component.h"
#include "engine/process.h"

class Connection;

// Takes administrators' commands as lines on the server's standard input and answers in its log.
// The table in the .cpp file names every command, console_commands.h tells where each is obeyed.
class DedicatedServerConsole : public Component {
 public:
  static void ProcessCommand(std::string_view line);

  // An online player by name, in any case; none if there is no such.
  static Connection* FindPlayerConnection(std::string_view username);

  void OnStart() override;
  void OnUpdate() override;

 private:
  std::optional<LineReader> input;
};
