#pragma once
#include <deque>

#include "engine/world.h"
#include "net/interest.h"
#include "net/memory_network.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"

// A server and its players in one process, without the network's own part. The shipyard gives each
// player a ship. Each sees 20 of them, his own included, as if all others were too far away.
template <class Shipyard>
struct Fleet {
  explicit Fleet(int players) {
    server.LoadScenes({"world"});
    server.Create("Shipyard").Add<Shipyard>();
    NetServer& net = NetServer::Current();
    net.SetInterest(&server.Create("Horizon").Add<Horizon>());
    // One more may look on.
    net.makeTransport = [this, players] { return network.MakeServer(players + 1); };
    net.Start("127.0.0.1", 0);
    for (int i = 0; i < players; ++i) {
      World& client = clients.emplace_back();
      WorldScope clientScope(client);
      client.LoadScenes({"world"});
      NetClient& own = NetClient::Current();
      own.makeTransport = [this] { return network.MakeClient(); };
      own.connected.Add(client.Create("Network").template Add<NetworkManager>(),
                        [&own] { own.AskForPlayer(); });
      own.Connect("127.0.0.1", net.Port());
    }
  }

  struct Horizon : InterestManager {
    bool MayObserve(const NetIdentity& identity, const Connection& connection) override {
      static constexpr int shipsInSight = 20;
      const NetIdentity* own = connection.Player();
      return own && own->NetId() / shipsInSight == identity.NetId() / shipsInSight;
    }
  };

  double time = 0;
  MemoryNetwork network{[this] { return time; }};
  World server;
  WorldScope scope{server};
  std::deque<World> clients;
};
