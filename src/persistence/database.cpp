/*
 * Passes statements on to a borrowed session and wraps transactions around them. A connection
 * holds its session from construction to destruction, then gives it back for reuse. A transaction
 * keeps a reference to that same session, so it must be destroyed before its connection, as
 * happens when it is declared after it.
 */
#include "persistence/database.h"

#include "persistence/database_session.h"

DatabaseConnection::DatabaseConnection(const std::string& connectionString)
    : session(DatabaseSession::Borrow(connectionString)) {}

DatabaseConnection::~DatabaseConnection() { DatabaseSession::Return(std::move(session)); }

int64_t DatabaseConnection::Execute(std::string_view sql, const DatabaseParameters& parameters) {
  return session->Execute(sql, parameters);
}

int64_t DatabaseConnection::ExecuteEach(std::string_view sql,
                                        const std::vector<DatabaseParameters>& rows) {
  return session->ExecuteEach(sql, rows);
}

std::vector<DatabaseRow> DatabaseConnection::Select(std::string_view sql,
                                                    const DatabaseParameters& parameters) {
  return session->Select(sql, parameters);
}

std::optional<DatabaseRow> DatabaseConnection::SelectRow(std::string_view sql,
                                                         const DatabaseParameters& parameters) {
  // The whole answer is fetched before the first row is taken, so LIMIT 1 in the statement spares
  // work.
  auto rows = Select(sql, parameters);
  if (rows.empty()) return {};
  return std::move(rows.front());
}

int64_t DatabaseConnection::LastInsertedId() const { return session->lastInsertedId; }

DatabaseTransaction::DatabaseTransaction(DatabaseConnection& db, Isolation isolation)
    : session(*db.session) {
  // SET TRANSACTION applies to the next transaction, so it has to precede the start. For
  // RepeatableRead nothing is sent, and the session's own default holds.
  if (isolation == Isolation::ReadCommitted)
    session.Control("SET TRANSACTION ISOLATION LEVEL READ COMMITTED");
  if (isolation == Isolation::Serializable)
    session.Control("SET TRANSACTION ISOLATION LEVEL SERIALIZABLE");
  session.Control("START TRANSACTION");
}

DatabaseTransaction::~DatabaseTransaction() {
  if (!open) return;
  try {
    session.Control("ROLLBACK");
  } catch (const DatabaseError&) {
    // The line is broken: the server rolls back by itself, and the session is not kept.
  }
}

void DatabaseTransaction::Commit() {
  session.Commit();
  // Reached only if the commit did not throw; otherwise the destructor still tries to roll back.
  open = false;
}
