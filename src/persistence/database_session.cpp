/*
 * Runs SQL over pooled connections to the database server, using the client library's prepared
 * statements. Borrow takes a session out of a shared list guarded by a mutex or opens a new one,
 * and Return puts it back unless something made it unfit for the next user. Execute, ExecuteEach
 * and Select turn the caller's parameters into positional binds and meet in Run, which consults
 * DatabaseLock before a write, gets the statement from the session's own cache, binds and
 * executes. Errors end in Fail, which tells an answer from the server apart from a broken line.
 */
#include "persistence/database_session.h"

#include <algorithm>
#include <list>
#include <mutex>

#include "engine/text.h"
#include "persistence/database_lock.h"
#include "persistence/database_settings.h"
#include "persistence/positional_sql.h"

namespace {

// The first limit counts sessions across all connection strings together, the second the
// statements prepared within one session.
constexpr size_t keptSessions = 16, keptStatements = 250;

// Every thread that talks to the server registers with the client library, once.
void RegisterThread() {
  struct Registration {
    Registration() {
      // As a static local this runs once for the whole process and keeps its result, while
      // mysql_thread_init runs in each thread. If the constructor throws, the thread stays
      // unregistered and its next call tries again.
      static const int library = mysql_library_init(0, nullptr, nullptr);
      if (library || mysql_thread_init())
        throw std::runtime_error("the database client does not start");
    }
    ~Registration() { mysql_thread_end(); }
  };
  thread_local const Registration registration;
}

// Tells the client library's own errors from the server's: 2006, a lost connection, is the
// client's, while 1062, a duplicate key, comes from the server and leaves the line usable.
bool IsClientError(unsigned number) { return (number >= 2000 && number < 3000) || number >= 5000; }

// Texts about a running statement quote its values; only these few quote nothing but a column.
std::string WithoutValues(unsigned number, std::string message) {
  for (unsigned harmless :
       {DatabaseError::OutOfRange, DatabaseError::NotNull, DatabaseError::TooLong})
    if (number == harmless) return message;
  // Cuts from the first quote to the last, since a value may itself contain quotes: "Duplicate
  // entry 'a' for key 'b'" becomes "Duplicate entry (...)". With one quote or none, first equals
  // last and the text stays whole.
  const auto first = message.find('\''), last = message.rfind('\'');
  if (first != last) message.replace(first, last - first + 1, "(...)");
  return message;
}

// The bind points into the value and copies nothing, so the value must stay alive and unmoved
// until the statement has run. A value that holds none of the three types stays NULL.
MYSQL_BIND BindValue(const DatabaseValue& value) {
  MYSQL_BIND bind{};
  bind.buffer_type = MYSQL_TYPE_NULL;
  if (auto* number = std::get_if<int64_t>(&value.held)) {
    bind.buffer_type = MYSQL_TYPE_LONGLONG;
    bind.buffer = const_cast<int64_t*>(number);
  } else if (auto* real = std::get_if<double>(&value.held)) {
    bind.buffer_type = MYSQL_TYPE_DOUBLE;
    bind.buffer = const_cast<double*>(real);
  } else if (auto* text = std::get_if<std::string>(&value.held)) {
    bind.buffer_type = MYSQL_TYPE_STRING;
    bind.buffer = const_cast<char*>(text->data());
    bind.buffer_length = text->size();
  }
  return bind;
}

// The values of one parameter in every row of ExecuteEach, laid out as the client library wants.
struct BoundColumn {
  BoundColumn(PositionalSql::Place place, const std::vector<DatabaseParameters>& rows) {
    bind.buffer_type = MYSQL_TYPE_NULL;
    for (const auto& row : rows) {
      const auto& value = place.In(row);
      const auto one = BindValue(value);
      const bool null = one.buffer_type == MYSQL_TYPE_NULL;
      // The first row that isn't null decides the type. Rows of null, 5, null give LONGLONG with
      // the numbers 0, 5, 0, and the indicators mark the outer two as null.
      if (bind.buffer_type == MYSQL_TYPE_NULL) bind.buffer_type = one.buffer_type;
      if (!null && bind.buffer_type != one.buffer_type)
        throw std::invalid_argument("the rows give a parameter different types");
      indicators.push_back(null ? STMT_INDICATOR_NULL : STMT_INDICATOR_NONE);
      texts.push_back(static_cast<char*>(one.buffer));
      lengths.push_back(one.buffer_length);
      auto* number = std::get_if<int64_t>(&value.held);
      auto* real = std::get_if<double>(&value.held);
      numbers.push_back(number ? *number : 0);
      reals.push_back(real ? *real : 0);
    }
    // Every row is null here. The indicators already say so, but the bind still needs a type whose
    // array layout exists.
    if (bind.buffer_type == MYSQL_TYPE_NULL) bind.buffer_type = MYSQL_TYPE_STRING;
    // Numbers are read from an array of values, texts from an array of pointers to the characters
    // of each row, with their sizes in lengths.
    bind.buffer = bind.buffer_type == MYSQL_TYPE_LONGLONG ? static_cast<void*>(numbers.data())
                  : bind.buffer_type == MYSQL_TYPE_DOUBLE ? static_cast<void*>(reals.data())
                                                          : static_cast<void*>(texts.data());
    bind.length = lengths.data();
    bind.u.indicator = indicators.data();
  }

  MYSQL_BIND bind{};
  std::vector<char> indicators;
  std::vector<char*> texts;
  std::vector<unsigned long> lengths;
  std::vector<int64_t> numbers;
  std::vector<double> reals;
};

// Statements that leave nothing behind in the session; tables made or settings changed might.
bool OnlyTouchesRows(std::string_view sql) {
  // The match is exact: lower case or a leading blank gives false, which costs only the reuse of
  // the session.
  for (std::string_view word : {"SELECT ", "INSERT ", "UPDATE ", "DELETE ", "REPLACE "})
    if (sql.starts_with(word)) return true;
  return false;
}

struct KeptSessions {
  std::mutex mutex;
  std::list<std::pair<std::string, std::unique_ptr<DatabaseSession>>> sessions;  // latest first
};
KeptSessions& Kept() {
  static KeptSessions kept;
  return kept;
}

}  // namespace

DatabaseSession::DatabaseSession(const std::string& connectionString)
    : connectionString(connectionString) {
  // Without this an empty string would pass as the default settings and reach for a local server.
  if (connectionString.empty()) throw std::runtime_error("no connection string");
  const DatabaseSettings settings(connectionString);
  // The member owns the handle from here on, so an exception further down still closes it.
  line.reset(mysql_init(nullptr));
  // Options count only if they are set before mysql_real_connect.
  const auto set = [&](mysql_option option, const void* value) {
    mysql_options(line.get(), option, value);
  };
  const unsigned tcp = MYSQL_PROTOCOL_TCP;
  const my_bool yes = 1;
  set(MYSQL_OPT_PROTOCOL, &tcp);  // "localhost" would mean a socket file
  set(MYSQL_OPT_CONNECT_TIMEOUT, &settings.connectSeconds);
  set(MYSQL_OPT_READ_TIMEOUT, &settings.commandSeconds);
  set(MYSQL_OPT_WRITE_TIMEOUT, &settings.commandSeconds);
  set(MYSQL_SET_CHARSET_NAME, "utf8mb4");
  if (settings.useTls) set(MYSQL_OPT_SSL_ENFORCE, &yes);
  if (settings.verifyServer) set(MYSQL_OPT_SSL_VERIFY_SERVER_CERT, &yes);
  if (!settings.sslCa.empty()) set(MYSQL_OPT_SSL_CA, settings.sslCa.c_str());
  // CLIENT_FOUND_ROWS makes the server count the rows an UPDATE matched instead of those it
  // altered. Writing the value a row already has gives 1, so a result of 0 means that no row met
  // the condition.
  if (!mysql_real_connect(line.get(), settings.host.c_str(), settings.user.c_str(),
                          settings.password.c_str(), settings.database.c_str(), settings.port,
                          nullptr, CLIENT_FOUND_ROWS)) {
    // A failure on the way to the server becomes Unreachable, while a refusal by the server, such
    // as 1045 for a wrong password, keeps its number.
    const unsigned number = mysql_errno(line.get());
    throw DatabaseError(IsClientError(number) ? DatabaseError::Unreachable : int(number),
                        Concat(mysql_error(line.get()), " (port ", settings.port, ")"));
  }
  // No ONLY_FULL_GROUP_BY. The time zone stays the server's, which other programs see too. A lock
  // is given up before the client stops listening, so that the caller learns the reason.
  // DatabaseLock tells why a transaction may not stand still.
  Control(
      "SET SESSION sql_mode='STRICT_TRANS_TABLES,ERROR_FOR_DIVISION_BY_ZERO,"
      "NO_ENGINE_SUBSTITUTION', innodb_lock_wait_timeout=5, idle_transaction_timeout=5, "
      "tx_isolation='REPEATABLE-READ', autocommit=1");
}

std::unique_ptr<DatabaseSession> DatabaseSession::Borrow(const std::string& connectionString) {
  RegisterThread();
  auto& kept = Kept();
  const auto isWanted = [&](const auto& entry) { return entry.first == connectionString; };
  std::unique_ptr<DatabaseSession> session;
  {
    std::lock_guard lock(kept.mutex);
    const auto found = std::find_if(kept.sessions.begin(), kept.sessions.end(), isWanted);
    if (found != kept.sessions.end()) {
      // Taking the session out of the list makes the borrower its only owner, so no two threads
      // share a line.
      session = std::move(found->second);
      kept.sessions.erase(found);
    }
  }
  if (session) {
    // The ping waits for the network, so it runs after the mutex is released and doesn't hold up
    // other borrowers.
    if (mysql_ping(session->line.get()) == 0) return session;
    DatabaseLock::Doubt(connectionString);
    // The others have died with it. Asking each of them could take ten seconds.
    std::lock_guard lock(kept.mutex);
    kept.sessions.remove_if(isWanted);
  }
  return std::make_unique<DatabaseSession>(connectionString);
}

void DatabaseSession::Return(std::unique_ptr<DatabaseSession> session) {
  // An unfit session is destroyed on leaving, which closes its line together with whatever the
  // server kept for it.
  if (!session->asNew) return;
  auto& kept = Kept();
  // Locals die in reverse order, so this must be declared before the lock.
  std::unique_ptr<DatabaseSession> oldest;  // closed after the lock is released
  std::lock_guard lock(kept.mutex);
  kept.sessions.emplace_front(session->connectionString, std::move(session));
  if (kept.sessions.size() > keptSessions) {
    // With 16 sessions kept, a seventeenth pushes out the one that was returned longest ago.
    oldest = std::move(kept.sessions.back().second);
    kept.sessions.pop_back();
  }
}

int64_t DatabaseSession::Execute(std::string_view sql, const DatabaseParameters& parameters) {
  auto* statement = Run(sql, parameters);
  const auto matched = Matched(statement);
  // A result left unread would make the next command on this line fail as out of sync.
  mysql_stmt_free_result(statement);
  return matched;
}

// Sends one statement with arrays of values instead of running it row by row. The places of the
// parameters are worked out from the first row and used for all, which is also why an empty list
// must return early.
int64_t DatabaseSession::ExecuteEach(std::string_view sql,
                                     const std::vector<DatabaseParameters>& rows) {
  if (rows.empty()) return 0;
  const PositionalSql positional(sql, rows.front());
  std::vector<BoundColumn> columns;
  std::vector<MYSQL_BIND> binds;
  // The copied bind points into the vectors of its column. When columns grows, the elements are
  // moved and their heap buffers stay where they are, so the pointers hold; copying a column would
  // break them.
  for (const auto& place : positional.places)
    binds.push_back(columns.emplace_back(place, rows).bind);

  return Matched(Run(positional.text, binds, unsigned(rows.size())));
}

std::vector<DatabaseRow> DatabaseSession::Select(std::string_view sql,
                                                 const DatabaseParameters& parameters) {
  auto* statement = Run(sql, parameters);
  // Fetches the whole answer to the client. This also fills in max_length, which sizes the text
  // buffers below, because Prepare has set STMT_ATTR_UPDATE_MAX_LENGTH.
  Check(statement, mysql_stmt_store_result(statement) == 0);

  const unsigned count = mysql_stmt_field_count(statement);
  const MYSQL_FIELD* fields = mariadb_stmt_fetch_fields(statement);
  struct Buffer {
    int64_t integer;
    double real;
    std::string text;
    unsigned long length;
    my_bool null;
  };
  // Sized once and never grown, because the binds point into its elements.
  std::vector<Buffer> buffers(count);
  std::vector<MYSQL_BIND> binds(count);
  // One list of column names is shared by all rows of the answer.
  auto names = std::make_shared<std::vector<std::string>>();
  for (unsigned i = 0; i < count; ++i) {
    names->emplace_back(fields[i].name, fields[i].name_length);
    binds[i].length = &buffers[i].length;
    binds[i].is_null = &buffers[i].null;
    switch (fields[i].type) {
      case MYSQL_TYPE_TINY:
      case MYSQL_TYPE_SHORT:
      case MYSQL_TYPE_INT24:
      case MYSQL_TYPE_LONG:
      case MYSQL_TYPE_LONGLONG:
      case MYSQL_TYPE_YEAR:
        binds[i].buffer_type = MYSQL_TYPE_LONGLONG;
        binds[i].buffer = &buffers[i].integer;
        break;
      case MYSQL_TYPE_FLOAT:
      case MYSQL_TYPE_DOUBLE:
        binds[i].buffer_type = MYSQL_TYPE_DOUBLE;
        binds[i].buffer = &buffers[i].real;
        break;
      default:  // the longest value of the answer; dates are formatted here and have no length yet
        buffers[i].text.resize(std::max(fields[i].max_length, 32ul));
        binds[i].buffer_type = MYSQL_TYPE_STRING;
        binds[i].buffer = buffers[i].text.data();
        binds[i].buffer_length = buffers[i].text.size();
    }
  }
  Check(statement, mysql_stmt_bind_result(statement, binds.data()) == 0);

  std::vector<DatabaseRow> rows;
  int fetched;
  while ((fetched = mysql_stmt_fetch(statement)) == 0) {
    auto& row = rows.emplace_back();
    row.columns = names;
    row.cells.resize(count);
    for (unsigned i = 0; i < count; ++i) {
      const auto& buffer = buffers[i];
      // The cell stays as resize made it; the buffer may still hold the value of an earlier row.
      if (buffer.null) continue;
      // The buffer keeps its full size of 32 bytes or more for every row, so the text is cut to
      // this row's length: "sea" after "harbour" must come out with 3 characters.
      const auto text = [&] { return buffer.text.substr(0, buffer.length); };
      if (binds[i].buffer_type == MYSQL_TYPE_LONGLONG)
        row.cells[i] = buffer.integer;
      else if (binds[i].buffer_type == MYSQL_TYPE_DOUBLE)
        row.cells[i] = buffer.real;
      else if (fields[i].type == MYSQL_TYPE_NEWDECIMAL)
        row.cells[i] = DatabaseRow::Decimal{text()};
      else
        row.cells[i] = text();
    }
  }
  // Only MYSQL_NO_DATA is a proper end. An error or a truncated value throws, so the caller never
  // takes part of an answer for the whole.
  Check(statement, fetched == MYSQL_NO_DATA);
  mysql_stmt_free_result(statement);
  return rows;
}

// Goes past Run, so DatabaseLock isn't consulted and asNew isn't changed by a success. The
// statement must not return rows, since nothing here reads them.
void DatabaseSession::Control(const char* sql) {
  if (mysql_query(line.get(), sql)) Fail(mysql_errno(line.get()), mysql_error(line.get()));
}

void DatabaseSession::Commit() {
  // Run has asked before each write, but time may have passed since then, so the question is put
  // again right before the changes become final.
  DatabaseLock::CheckBeforeWriting(connectionString);
  Control("COMMIT");
}

// The cache owns the statement. The pointer holds only until a later Prepare clears the cache, so
// finish with one statement before preparing the next.
MYSQL_STMT* DatabaseSession::Prepare(const std::string& sql) {
  if (auto found = statements.find(sql); found != statements.end()) return found->second.get();
  Statement statement(mysql_stmt_init(line.get()));
  const my_bool yes = 1;
  mysql_stmt_attr_set(statement.get(), STMT_ATTR_UPDATE_MAX_LENGTH, &yes);
  if (mysql_stmt_prepare(statement.get(), sql.data(), sql.size()))
    Fail(mysql_stmt_errno(statement.get()), mysql_stmt_error(statement.get()));
  // This needs doing only when a statement is first prepared, because asNew never turns true
  // again.
  if (!OnlyTouchesRows(sql)) asNew = false;
  // A full cache is emptied as a whole, and statements still in use are prepared again when they
  // next come up.
  if (statements.size() >= keptStatements) statements.clear();
  return (statements[sql] = std::move(statement)).get();
}

MYSQL_STMT* DatabaseSession::Run(std::string_view sql, const DatabaseParameters& parameters) {
  const PositionalSql positional(sql, parameters);
  std::vector<MYSQL_BIND> binds;
  for (const auto& place : positional.places) binds.push_back(BindValue(place.In(parameters)));

  return Run(positional.text, binds, 0);
}

MYSQL_STMT* DatabaseSession::Run(const std::string& sql, std::vector<MYSQL_BIND>& binds,
                                 unsigned rows) {
  // Anything but SELECT and SET counts as a write, including statements that change tables.
  if (!sql.starts_with("SELECT ") && !sql.starts_with("SET "))
    DatabaseLock::CheckBeforeWriting(connectionString);
  auto* statement = Prepare(sql);
  // A cached statement remembers the array size of its last run, so it is set each time; 0 means a
  // single plain execution.
  mysql_stmt_attr_set(statement, STMT_ATTR_ARRAY_SIZE, &rows);
  Check(statement, binds.empty() || mysql_stmt_bind_param(statement, binds.data()) == 0);
  Check(statement, mysql_stmt_execute(statement) == 0);
  return statement;
}

void DatabaseSession::Check(MYSQL_STMT* statement, bool succeeded) {
  if (succeeded) return;
  const unsigned number = mysql_stmt_errno(statement);
  Fail(number, WithoutValues(number, mysql_stmt_error(statement)));
}

int64_t DatabaseSession::Matched(MYSQL_STMT* statement) {
  // An id of 0 means that the statement generated none, and the id of an earlier insert stays:
  // after 42 and then 0, lastInsertedId is still 42.
  if (auto id = mysql_stmt_insert_id(statement)) lastInsertedId = int64_t(id);
  return int64_t(mysql_stmt_affected_rows(statement));
}

// A server error leaves the session fit for reuse. After a client error nobody knows whether the
// statement took effect, so the session is marked for closing, DatabaseLock is told, and the
// caller gets NoAnswer.
void DatabaseSession::Fail(unsigned number, const std::string& message) {
  if (!IsClientError(number)) throw DatabaseError(int(number), message);
  asNew = false;
  DatabaseLock::Doubt(connectionString);
  throw DatabaseError(DatabaseError::NoAnswer, message);
}
