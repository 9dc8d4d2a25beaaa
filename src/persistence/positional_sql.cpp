/*
 * Scans a statement once from left to right. LiteralLength measures what is copied unchanged,
 * NameLength finds an "@name", and AddParameter writes "?" for it and records in `places` which
 * value belongs there. The order of `places` is that of the question marks, so a name used twice
 * gets two entries.
 */
#include "persistence/positional_sql.h"

#include <algorithm>

namespace {

// Quoted text, comments and "@@variables" at the front hold no parameters.
size_t LiteralLength(std::string_view sql) {
  const auto through = [&](std::string_view end, size_t from) {
    const auto found = sql.find(end, from);
    return found == sql.npos ? sql.size() : found + end.size();
  };
  if (sql.starts_with("-- ") || sql[0] == '#') return through("\n", 1);
  if (sql.starts_with("/*")) return through("*/", 2);
  if (sql.starts_with("@@")) return 2;
  if (sql[0] == '`') return through("`", 1);
  if (sql[0] != '\'' && sql[0] != '"') return 0;
  for (size_t i = 1; i < sql.size(); ++i) {
    // A backslash hides the next character. A doubled quote needs no case of its own: it ends one
    // text and begins the next.
    if (sql[i] == '\\')
      ++i;
    else if (sql[i] == sql[0])
      return i + 1;
  }
  return sql.size();
}

size_t NameLength(std::string_view sql) {
  if (sql[0] != '@') return 0;
  const auto end = std::find_if(sql.begin() + 1, sql.end(), [](char c) {
    return !(c == '_' || (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') ||
             (c >= 'A' && c <= 'Z'));
  });
  return size_t(end - sql.begin()) - 1;
}

}  // namespace

PositionalSql::PositionalSql(std::string_view sql, const DatabaseParameters& parameters) {
  text.reserve(sql.size());
  while (!sql.empty()) {
    const size_t literal = LiteralLength(sql), name = literal ? 0 : NameLength(sql);
    if (name) AddParameter(sql.substr(1, name), parameters);
    // Where both lengths are 0, as at a lone "@", one character is copied, so the loop moves on.
    const size_t taken = name ? name + 1 : std::max<size_t>(literal, 1);
    if (!name) text += sql.substr(0, taken);
    sql.remove_prefix(taken);
  }
}

void PositionalSql::AddParameter(std::string_view name, const DatabaseParameters& parameters) {
  const auto found = std::find_if(parameters.begin(), parameters.end(),
                                  [&](const auto& parameter) { return parameter.name == name; });
  if (found == parameters.end())
    throw std::invalid_argument("no value for the parameter @" + std::string(name));
  const auto index = size_t(found - parameters.begin());
  auto* list = std::get_if<DatabaseValue::List>(&found->value.held);
  // "IN (@ids)" stays valid for an empty list: it becomes a subquery without rows, and no place is
  // recorded.
  if (list && list->empty()) text += "SELECT NULL FROM DUAL WHERE FALSE";
  for (size_t element = 0; element < (list ? list->size() : 1); ++element) {
    // A list of three gives "?,?,?" with the elements 0, 1 and 2.
    text += element ? ",?" : "?";
    places.push_back({index, element});
  }
}
