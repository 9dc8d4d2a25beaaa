#pragma once

// Count a player's deeds for the hall of fame: the damage done, or how many were sunk, killed or
// boarded. Cheap enough for every hit: the database gets the sums, a few times a second. Nothing
// happens unless both numbers are above 0.
void IncrementPvpDamageAsync(int playerId, int damageAmount);
void IncrementPirateDamageAsync(int playerId, int damageAmount);  // to computer ships
void IncrementNpcKillsAsync(int playerId, int count);
void IncrementPlayerKillsAsync(int playerId, int count);
void IncrementMonsterKillsAsync(int playerId, int count);
void IncrementBoardingCountAsync(int playerId, int count);
