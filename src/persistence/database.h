#pragma once
#include <algorithm>
#include <chrono>
#include <concepts>
#include <cstdint>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

class DatabaseSession;

// What the database server reports, or what went wrong on the way to it. The text never holds
// values of a statement, so it may be logged.
class DatabaseError : public std::runtime_error {
 public:
  static constexpr int NoAnswer = 0, TooManyConnections = 1040, Unreachable = 1042, NotNull = 1048,
                       ShuttingDown = 1053, UnknownColumn = 1054, IndexExists = 1061,
                       DuplicateKey = 1062, TableFull = 1114, UnknownTable = 1146,
                       LockTimeout = 1205, Deadlock = 1213, OutOfRange = 1264, Interrupted = 1317,
                       WrongValue = 1366, TooLong = 1406, Killed = 1927, CheckFailed = 4025;

  DatabaseError(int number, const std::string& message)
      : std::runtime_error(message), number(number) {}
  const int number;  // the server's own, or NoAnswer or Unreachable

  // The same may well succeed a moment later.
  bool IsTransient() const {
    return IsOneOf({NoAnswer, TooManyConnections, Unreachable, ShuttingDown, TableFull, LockTimeout,
                    Deadlock, Interrupted, Killed});
  }
  // A column refuses a value, or is missing. The other values may well be stored.
  bool IsAboutValue() const {
    return IsOneOf({NotNull, UnknownColumn, OutOfRange, WrongValue, TooLong, CheckFailed});
  }

 private:
  bool IsOneOf(std::initializer_list<int> numbers) const {
    return std::find(numbers.begin(), numbers.end(), number) != numbers.end();
  }
};

// A value handed to a statement: a number, a flag (1 or 0), text, NULL, or a list of these.
class DatabaseValue {
 public:
  using List = std::vector<DatabaseValue>;

  DatabaseValue(std::nullopt_t = std::nullopt) {}
  DatabaseValue(std::integral auto number) : held(int64_t(number)) {}
  DatabaseValue(std::floating_point auto number) : held(double(number)) {}
  DatabaseValue(std::string text) : held(std::move(text)) {}
  DatabaseValue(std::string_view text) : held(std::string(text)) {}
  DatabaseValue(const char* text) : held(std::string(text)) {}
  template <class T>
  DatabaseValue(const std::optional<T>& value) {
    if (value) *this = DatabaseValue(*value);
  }
  template <class T>
  DatabaseValue(const std::vector<T>& values) : held(List(values.begin(), values.end())) {}

  std::variant<std::monostate, int64_t, double, std::string, List> held;
};

struct DatabaseParameter {
  std::string_view name;  // as in the statement, without its "@"
  DatabaseValue value;
};
using DatabaseParameters = std::vector<DatabaseParameter>;

// One row of an answer, read by column name. Reads int, float, text and the like; a bool is true
// for exactly 1; a decimal read as a whole number is rounded half to even; a date is a
// std::chrono::local_seconds or text, as stored. Whatever cannot be read as the wanted type (NULL,
// a missing column, text for a number, a number out of range) throws or gives the fallback.
class DatabaseRow {
 public:
  template <class T>
  T Get(std::string_view column) const {
    if (auto value = Read<T>(column)) return *std::move(value);
    throw std::runtime_error("column " + std::string(column) + " cannot be read");
  }
  template <class T>
  T Get(std::string_view column, T fallback) const {
    return Read<T>(column).value_or(std::move(fallback));
  }
  bool IsNull(std::string_view column) const;

 private:
  friend class DatabaseSession;
  friend class DatabaseConnection;
  struct Decimal {
    std::string digits;
  };
  using Cell = std::variant<std::monostate, int64_t, double, std::string, Decimal>;

  template <class T>
  std::optional<T> Read(std::string_view column) const {
    const Cell* cell = Find(column);
    if (!cell) return {};
    if constexpr (std::same_as<T, bool>) {
      if (auto number = ToInteger(*cell)) return *number == 1;
    } else if constexpr (std::integral<T>) {
      if (auto number = ToInteger(*cell); number && std::in_range<T>(*number)) return T(*number);
    } else if constexpr (std::floating_point<T>) {
      if (auto number = ToReal(*cell)) return T(*number);
    } else if constexpr (std::same_as<T, std::string>) {
      if (auto* text = std::get_if<std::string>(cell)) return *text;
    } else {
      static_assert(std::same_as<T, std::chrono::local_seconds>);
      return ToTime(*cell);
    }
    return {};
  }
  const Cell* Find(std::string_view column) const;
  static std::optional<int64_t> ToInteger(const Cell& cell);
  static std::optional<double> ToReal(const Cell& cell);
  static std::optional<std::chrono::local_seconds> ToTime(const Cell& cell);

  std::shared_ptr<const std::vector<std::string>> columns;  // shared by the rows of one answer
  std::vector<Cell> cells;
};

// A connection for one operation, used by one thread:
//
//   DatabaseConnection db(connectionString);
//   DatabaseTransaction transaction(db);
//   db.Execute("DELETE FROM player_inventory WHERE player_id=@id AND item_id NOT IN (@keep)",
//              {{"id", playerId}, {"keep", itemIds}});
//   transaction.Commit();
//
// A list fills the brackets of an IN; an empty one is in nothing. Behind it are kept connections
// with their prepared statements; one is handed out again only in the state of a new one.
class DatabaseConnection {
 public:
  // The text reads "Server=...;Port=...;Database=...;User ID=...;Password=...;". Also known are
  // Connection Timeout, Default Command Timeout (seconds), SslMode and SslCa.
  explicit DatabaseConnection(const std::string& connectionString);
  ~DatabaseConnection();
  DatabaseConnection(const DatabaseConnection&) = delete;
  DatabaseConnection& operator=(const DatabaseConnection&) = delete;

  // Returns the number of rows that the statement matched, whether or not it changed them. An
  // insert that updates the row it finds counts 2, or 1 if that row had the values already.
  int64_t Execute(std::string_view sql, const DatabaseParameters& parameters = {});

  // Runs an INSERT, UPDATE, DELETE or REPLACE once per row of values, all in one round trip. Every
  // row names the same parameters in the same order.
  int64_t ExecuteEach(std::string_view sql, const std::vector<DatabaseParameters>& rows);

  std::vector<DatabaseRow> Select(std::string_view sql, const DatabaseParameters& parameters = {});

  // The first row, if there is one.
  std::optional<DatabaseRow> SelectRow(std::string_view sql,
                                       const DatabaseParameters& parameters = {});

  // The first column of the first row; none without a row and for NULL.
  template <class T>
  std::optional<T> SelectValue(std::string_view sql, const DatabaseParameters& parameters = {}) {
    auto row = SelectRow(sql, parameters);
    if (!row || row->IsNull(row->columns->front())) return {};
    return row->template Get<T>(row->columns->front());
  }

  // The id that the last INSERT gave to its row.
  int64_t LastInsertedId() const;

 private:
  friend class DatabaseTransaction;
  std::unique_ptr<DatabaseSession> session;
};

enum class Isolation { ReadCommitted, RepeatableRead, Serializable };

// What the connection does while this lives happens as a whole with Commit, or not at all.
class DatabaseTransaction {
 public:
  explicit DatabaseTransaction(DatabaseConnection& db,
                               Isolation isolation = Isolation::RepeatableRead);
  ~DatabaseTransaction();
  DatabaseTransaction(const DatabaseTransaction&) = delete;
  DatabaseTransaction& operator=(const DatabaseTransaction&) = delete;

  void Commit();

 private:
  DatabaseSession& session;
  bool open = true;
};
