/*
 * Brings a client to sea without an account. The component connects at the start, asks for a
 * player once connected, and quits the program with code 1 when the connection is lost;
 * GiveShipWithoutLogin makes the ship for a connection and sets its bounds.
 */
#include "server/sail_without_login.h"

#include "engine/colliders.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "server/game_network_manager.h"
#include "world/ship_route_move.h"

void GiveShipWithoutLogin(Connection& connection) {
  World& world = World::Current();
  Object& ship = world.Instantiate(*world.Template("Player"), Vec3(0, 0.25f));
  NetServer::Current().AddPlayer(connection, ship);
  ship.Get<ShipRouteMove>()->SetSeaBounds(world.FindActive("SeaBounds 1-1")->Get<BoxCollider>());
}

// On the client.
class SailWithoutLogin final : public Component {
 public:
  void OnStart() override {
    NetClient& client = NetClient::Current();
    client.connected.Add(*this, [&client] { client.AskForPlayer(); });
    client.disconnected.Add(*this, [this](const std::string& reason) {
      LogError("Not connected: ", reason);
      GetWorld().Quit(1);
    });
    // Comes last, so both handlers are in place before the connection can report anything.
    GetWorld().FindFirst<GameNetworkManager>()->Connect();
  }
};
static const Registered<SailWithoutLogin> registered;
