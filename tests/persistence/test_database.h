#pragma once
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <source_location>
#include <string>
#include <thread>

#include "engine/clock.h"
#include "engine/text.h"
#include "persistence/database.h"

// Steps until the condition holds. The database works meanwhile, on the real clock. Who waits in
// vain ends the test.
void StepUntil(auto&& condition, const std::source_location& line, auto&& step) {
  for (const Stopwatch watch; !condition(); step()) {
    if (watch.Seconds() > 60)
      throw std::runtime_error(Concat(line.file_name(), ':', line.line(), ": waited in vain"));
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

// Gives each test an empty schema of its own on the server named by GAME_DB_CONNECTION, and points
// that variable at it, so a game server started by the test finds it too.
class DatabaseTest : public testing::Test {
 protected:
  void SetUp() override {
    const char* server = std::getenv("GAME_DB_CONNECTION");
    if (!server) GTEST_SKIP() << "GAME_DB_CONNECTION names no database server";
    serverConnection = server;
    schema = "tidewake_test_" + std::to_string(getpid());
    connectionString = serverConnection + ";Database=" + schema;
    RunOnServer("DROP DATABASE IF EXISTS " + schema);
    RunOnServer("CREATE DATABASE " + schema + " DEFAULT CHARSET utf8mb4");
    setenv("GAME_DB_CONNECTION", connectionString.c_str(), true);
  }

  void TearDown() override {
    if (connectionString.empty()) return;
    setenv("GAME_DB_CONNECTION", serverConnection.c_str(), true);
    RunOnServer("DROP DATABASE " + schema);
  }

  void RunOnServer(const std::string& sql) {
    DatabaseConnection(serverConnection + ";Database=").Execute(sql);
  }

  // Those that exist before a server starts.
  void MakeWebTables() {
    std::ifstream file("tools/web_tables.sql");
    const std::string script(std::istreambuf_iterator<char>(file), {});
    DatabaseConnection db(connectionString);
    for (size_t from = 0, end; (end = script.find(";\n", from)) != script.npos; from = end + 2)
      db.Execute(script.substr(from, end - from));
  }

  std::string connectionString;

 private:
  std::string serverConnection, schema;
};
