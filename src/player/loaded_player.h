#pragma once

class Object;
struct PlayerLoadResult;

// How a stored player becomes the state of its ship, on the server. The steps build on each other
// and come in this order, also spread over several frames; between DatabaseManager's
// BeginStoredState and FinishStoredState. Those whose components the ship lacks do nothing.
void ApplyLoadedPlayerBadges(Object& ship, const PlayerLoadResult& stored);
void ApplyLoadedPlayerCoreStats(Object& ship, const PlayerLoadResult& stored);
void ApplyLoadedPlayerMap(Object& ship, const PlayerLoadResult& stored);  // the sunk stay sunk
void ApplyLoadedPlayerElite(Object& ship, const PlayerLoadResult& stored);
void ApplyLoadedPlayerInventory(Object& ship, const PlayerLoadResult& stored);
void ApplyLoadedPlayerCombatAndQuest(Object& ship, const PlayerLoadResult& stored);
void ApplyLoadedPlayerFinalVisuals(Object& ship, const PlayerLoadResult& stored);

void ApplyLoadedPlayerData(Object& ship, const PlayerLoadResult& stored);  // all of them
