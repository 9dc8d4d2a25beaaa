#pragma once
#include <string>
#include <vector>

#include "engine/component.h"

class Connection;
class DatabaseManager;

// Knows who is logged in, and keeps the ships of those whose connection has closed: for 90 seconds
// they stay in the world and can be sunk, and every hit starts the time again. Names count in
// whatever case they are written.
class ServerLoginSystem final : public Component {
 public:
  float logoutTime = 90;

  static std::string GetUsername(const Connection& connection);  // empty if not logged in
  static void RegisterConnection(const std::string& username, Connection& connection);
  static void RenameUser(const std::string& oldUsername, const std::string& newUsername);
  // Forgets a user, and leaves the ship to the caller.
  static void ForceRemove(const std::string& username);

  // The user's ship stays behind. One that has been sunk goes at once.
  void HandleDisconnect(Connection& connection);
  // Somebody else logs in with the same account: whoever is there now has to go.
  void TakeOver(const std::string& username);

  // The ships that stayed behind. Sunk ones only count where it says so.
  static Object* GetShip(const std::string& username);    // or sunk
  static Object* GetOfflineShipByPlayerId(int playerId);  // or sunk
  static int GetOfflineShipCountInMap(std::string_view mapId);
  static int GetOfflineShipsSnapshot(std::vector<Object*>& ships);

  void SaveAllOfflineShips(DatabaseManager& database);

  void Fields(FieldVisitor& field) override;
  void OnUpdate() override;

 private:
  void Remove(Object& ship);
};
