#pragma once
#include <string_view>
#include <vector>

#include "persistence/database.h"

// Statements that look the same for every table. The names in them are the program's own.

// Inserts the row or changes the one with the same key. Parameters are named like their columns.
void Upsert(DatabaseConnection& db, std::string_view table, const DatabaseParameters& row);
void Upsert(DatabaseConnection& db, std::string_view table,
            const std::vector<DatabaseParameters>& rows);

// SelectExisting(db, "gold, hp", "FROM player_data WHERE player_id=@id", ...) also works on an
// older table, whose rows then lack some of the columns.
std::vector<DatabaseRow> SelectExisting(DatabaseConnection& db, std::string_view columns,
                                        std::string_view from,
                                        const DatabaseParameters& parameters);
