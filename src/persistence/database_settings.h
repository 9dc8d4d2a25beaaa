#pragma once
#include <string>

// What a connection string says: "key=value;" pairs, keys in any case, later ones win, unknown ones
// are ignored. A value holding a semicolon stands in quotes.
struct DatabaseSettings {
  explicit DatabaseSettings(const std::string& connectionString);

  std::string host = "127.0.0.1", user, password, database, sslCa;
  unsigned port = 3306;
  unsigned connectSeconds = 5, commandSeconds = 10;  // some calls hold the main thread
  bool useTls = false, verifyServer = false;
};
