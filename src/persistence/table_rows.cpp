/*
 * Builds SQL text from table and column names and leaves the values to named parameters. Both
 * forms of Upsert share UpsertSql.
 */
#include "persistence/table_rows.h"

#include "engine/text.h"

// For player_id and gold it gives "(player_id, gold) VALUES (@player_id, @gold) ON DUPLICATE KEY
// UPDATE player_id=@player_id, gold=@gold".
static std::string UpsertSql(std::string_view table, const DatabaseParameters& columns) {
  std::string names, values, changes;
  for (const auto& [name, value] : columns) {
    const char* comma = names.empty() ? "" : ", ";
    names += Concat(comma, name);
    values += Concat(comma, "@", name);
    changes += Concat(comma, name, "=@", name);
  }
  return Concat("INSERT INTO ", table, " (", names, ") VALUES (", values,
                ") ON DUPLICATE KEY UPDATE ", changes);
}

void Upsert(DatabaseConnection& db, std::string_view table, const DatabaseParameters& columns) {
  db.Execute(UpsertSql(table, columns), columns);
}

void Upsert(DatabaseConnection& db, std::string_view table,
            const std::vector<DatabaseParameters>& rows) {
  // The first row shapes the statement for all, so every row needs the same column names.
  if (!rows.empty()) db.ExecuteEach(UpsertSql(table, rows.front()), rows);
}

std::vector<DatabaseRow> SelectExisting(DatabaseConnection& db, std::string_view columns,
                                        std::string_view from,
                                        const DatabaseParameters& parameters) {
  try {
    return db.Select(Concat("SELECT ", columns, " ", from), parameters);
  } catch (const DatabaseError& error) {
    // "*" names no column and so cannot miss one, but `from` must not name a missing one either.
    if (error.number != DatabaseError::UnknownColumn) throw;
    return db.Select(Concat("SELECT * ", from), parameters);
  }
}
