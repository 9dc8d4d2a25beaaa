#pragma once
#include <string>

// Makes the game's tables where they are missing and gives older ones the columns and indexes that
// they lack. No data is dropped, and a complete schema is left alone. Never throws; what fails is
// logged. False if a table or column is missing afterwards: then nobody's state is safe to store.
bool EnsureTables(const std::string& connectionString);
