#pragma once
#include <mysql.h>

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "persistence/database.h"

// One open line to the server with the statements prepared on it. Sessions outlive the
// DatabaseConnection that borrows them: Borrow hands out a kept one, Return keeps it.
class DatabaseSession {
 public:
  static std::unique_ptr<DatabaseSession> Borrow(const std::string& connectionString);
  static void Return(std::unique_ptr<DatabaseSession> session);

  explicit DatabaseSession(const std::string& connectionString);

  int64_t Execute(std::string_view sql, const DatabaseParameters& parameters);
  int64_t ExecuteEach(std::string_view sql, const std::vector<DatabaseParameters>& rows);
  std::vector<DatabaseRow> Select(std::string_view sql, const DatabaseParameters& parameters);

  // Runs a constant statement about the session itself.
  void Control(const char* sql);
  void Commit();

  int64_t lastInsertedId = 0;

 private:
  struct Close {
    void operator()(MYSQL* line) const { mysql_close(line); }
    void operator()(MYSQL_STMT* statement) const { mysql_stmt_close(statement); }
  };
  using Statement = std::unique_ptr<MYSQL_STMT, Close>;

  MYSQL_STMT* Prepare(const std::string& sql);
  MYSQL_STMT* Run(std::string_view sql, const DatabaseParameters& parameters);
  MYSQL_STMT* Run(const std::string& sql, std::vector<MYSQL_BIND>& binds, unsigned rows);
  int64_t Matched(MYSQL_STMT* statement);
  void Check(MYSQL_STMT* statement, bool succeeded);
  [[noreturn]] void Fail(unsigned number, const std::string& message);

  const std::string connectionString;
  std::unique_ptr<MYSQL, Close> line;
  std::unordered_map<std::string, Statement> statements;  // by their text; they go before the line
  bool asNew = true;  // nothing ran that a later user of the session could notice
};
