#pragma once
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include "engine/resources.h"
#include "persistence/database.h"

// Without GAME_DB_CONNECTION, begins this program anew beside a database for the occasion.
inline void EnsureDatabase(char** argv) {
  if (std::getenv("GAME_DB_CONNECTION")) return;
  const std::string tool = AssetsFolder() + "/../tools/with_database";
  std::vector<char*> arguments{const_cast<char*>("with_database"),
                               const_cast<char*>("--temporary")};
  while (*argv) arguments.push_back(*argv++);
  arguments.push_back(nullptr);
  execv(tool.c_str(), arguments.data());
  std::perror(tool.c_str());
  std::exit(1);
}

inline pid_t DatabaseProcess(const std::string& connectionString) {
  const auto file =
      DatabaseConnection(connectionString).SelectValue<std::string>("SELECT @@pid_file");
  pid_t pid = 0;
  std::ifstream(*file) >> pid;
  return pid;
}

// Returns after that time. The database goes on too if this program is ended before.
inline void HoldStill(pid_t database, double seconds) {
  const std::string hold =
      Concat("setsid sh -c 'kill -STOP ", database, "; timeout ", seconds, " tail -f /dev/null ",
             "-s 0.1 --pid=", getpid(), "; kill -CONT ", database, "'");
  if (std::system(hold.c_str()) < 0) std::perror("sh");
}
