#pragma once
#include <string>
#include <vector>

#include "engine/component.h"

class Connection;
class DatabaseManager;

// Knows who is logged in, and keeps the ships of those whose connection has closed: for 90 seconds
// they stay in the world and can be sunk, and every hit starts the time again. Players are known by
// their accounts' ids: names change.
class ServerLoginSystem final : public Component {
 public:
  float logoutTime = 90;

  static bool IsLoggedIn(const Connection& connection);  // with a ship that may stay behind
  static void RegisterConnection(int playerId, Connection& connection);
  // Forgets a player, and leaves the ship to the caller.
  static void ForceRemove(int playerId);

  // The player's ship stays behind. One that has been sunk goes at once.
  void HandleDisconnect(Connection& connection);
  // Somebody logs in with this account: whoever is there now has to go, and so has the ship that
  // stayed behind. False if there is none.
  bool TakeOver(int playerId);

  // The ships that stayed behind. Sunk ones only count where it says so.
  static Object* GetOfflineShipByPlayerId(int playerId);  // or sunk
  static int GetOfflineShipCountInMap(std::string_view mapId);
  static int GetOfflineShipsSnapshot(std::vector<Object*>& ships);

  void SaveAllOfflineShips(DatabaseManager& database);

  void Fields(FieldVisitor& field) override;
  void OnUpdate() override;

 private:
  void Remove(Object& ship);
};
