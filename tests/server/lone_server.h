/*
 * Provides a network server in a world of its own without a network, for tests that place objects
 * and players and look at what the server makes of them. The transport's callbacks are called
 * directly: Join() opens a connection through onOpen, and closing one is reported at once. Objects
 * get their group before they are spawned or given to a player.
 */
#pragma once
#include "engine/world.h"
#include "net/net_server.h"
#include "visibility/match_distance_interest_management.h"

// A server whose connections lead nowhere: all that is sent is dropped.
class DeafTransport : public ServerTransport {
 public:
  void Start(const std::string&, uint16_t) override {}
  void Stop(const std::string&) override {}
  uint16_t Port() const override { return 1; }
  void Poll() override {}
  void Flush() override {}
  void Send(std::span<const ConnectionId>, Channel, Message) override {}
  // Reports the end from inside the call, as there is no other side that could do so later.
  void Close(ConnectionId connection, const std::string& reason) override {
    onClose(connection, reason);
  }
  bool IsOpen(ConnectionId) const override { return true; }
};

template <class Interest = MatchDistanceInterestManagement>
class LoneServer {
 public:
  static constexpr Guid home{{1}}, abroad{{2}};

  World world;
  // Has to stand between world and net: members are initialised in the order they are declared,
  // and NetServer::Current() needs the scope of this world.
  WorldScope scope{world};
  NetServer& net = NetServer::Current();
  Interest& interest = world.Create("Interest").Add<Interest>();

  LoneServer() {
    net.makeTransport = [this] {
      auto made = std::make_unique<DeafTransport>();
      transport = made.get();
      return made;
    };
    net.SetInterest(&interest);
    net.Start("", 0);
  }

  Object& Make(Vec3 position) {
    Object& object = world.Create("Ship");
    object.templateName = "Ship";
    object.SetPosition(position);
    object.Add<NetIdentity>();
    return object;
  }
  NetIdentity& Spawn(Vec3 position, const Guid& group = home) {
    Object& object = Make(position);
    object.Get<NetIdentity>()->SetGroup(group);
    net.Spawn(object);
    return *object.Get<NetIdentity>();
  }
  Connection& Join(Object& ship, const Guid& group = home) {
    // Ids count up from 1. The connection can be found under its id only after this call.
    transport->onOpen(++connections, "127.0.0.1");
    Connection& connection = *net.FindConnection(connections);
    ship.Get<NetIdentity>()->SetGroup(group);
    net.AddPlayer(connection, ship);
    return connection;
  }

 private:
  DeafTransport* transport = nullptr;
  ConnectionId connections = 0;
};
