#pragma once

// Counts a player's deeds for the hall of fame, in the database and off the main thread. Nothing
// happens unless both numbers are above 0.
void IncrementPlayerKillsAsync(int playerId, int count);
