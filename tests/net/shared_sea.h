/*
 * Plays a networked game inside one process, with a server world, a list of client worlds and a
 * temporary assets folder that holds a ship template. StartServer and Join set up the ends, each
 * inside a WorldScope so that Current() finds the right one; Step then moves the clock and all
 * worlds together, and Until and StepFor repeat it. In memory, the network reads its time from
 * this same clock.
 */
#pragma once
#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <deque>
#include <filesystem>
#include <fstream>
#include <random>
#include <thread>

#include "engine/log.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "net/memory_network.h"
#include "net/net_call.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "net/record.h"
#include "net/synced_list.h"

// A server world and clients in one process: over the network, or in memory on a clock of their
// own.
class SharedSea {
 public:
  enum Way { Memory, Network };

  explicit SharedSea(Way way = Memory) : way(way) {
    folder = std::filesystem::temp_directory_path() / ("tidewake-sea-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder / "templates");
    SetAssetsFolder(folder);
    Write("sloop", R"({"components": [{"type": "NetIdentity"}, {"type": "Hull", "hp": 90},
                       {"type": "Hold"}], "children": [{"name": "Deck",
                       "components": [{"type": "Deck"}]}]})");
  }
  ~SharedSea() {
    SetAssetsFolder({});
    std::filesystem::remove_all(folder);
  }
  void Write(const std::string& name, const char* text) const {
    std::ofstream(folder / "templates" / (name + ".json")) << text;
  }

  void StartServer() {
    WorldScope scope(server);
    NetServer& net = NetServer::Current();
    net.keyFile = folder / "server.key";
    if (way == Memory) net.makeTransport = [this] { return network.MakeServer(); };
    if (!server.FindFirst<NetworkManager>()) server.Create("Network").Add<NetworkManager>();
    server.FindFirst<NetworkManager>()->playerTemplate = "sloop";
    // Port 0 leaves the choice open. Join asks the server which port it got, so StartServer has to
    // come first.
    net.Start("127.0.0.1", 0);
  }
  // Connects a new client, which asks for a ship.
  World& Join(bool asksForPlayer = true) {
    // A deque doesn't move its elements when it grows at the end, so worlds returned earlier stay
    // valid.
    World& world = clients.emplace_back();
    WorldScope scope(world);
    NetClient& net = NetClient::Current();
    if (way == Memory) net.makeTransport = [this] { return network.MakeClient(); };
    Component& listener = world.Create("Listener").Add<NetworkManager>();
    if (asksForPlayer) net.connected.Add(listener, [&net] { net.AskForPlayer(); });
    net.Connect("127.0.0.1", Server().Port());
    return world;
  }

  void Step(double seconds = 1 / 60.0) {
    // The clock moves first, so the network in memory already sees the new time while the worlds
    // step.
    time += seconds;
    server.Step(seconds);
    for (World& client : clients) client.Step(seconds);
    if (way == Network) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  // Steps until it holds, for ten seconds at most.
  bool Until(auto&& condition) {
    for (int i = 0; i < 600; ++i) {
      if (condition()) return true;
      Step();
    }
    return condition();
  }
  void StepFor(double seconds) {
    for (double end = time + seconds; time < end;) Step();
  }

  NetServer& Server() {
    WorldScope scope(server);
    return NetServer::Current();
  }
  static NetClient& Client(World& world) {
    WorldScope scope(world);
    return NetClient::Current();
  }
  template <class T>
  static T& AddTo(World& world) {
    WorldScope scope(world);
    return world.Create("Object").Add<T>();
  }
  Object& Spawn(const std::string& name, Vec3 position = {}) {
    WorldScope scope(server);
    Object& object = server.Instantiate(*server.Template(name), position);
    Server().Spawn(object);
    return object;
  }
  Connection& ConnectionOf(World& client) {
    // Goes from the client's own player to its id, to the server's object with that id, and to its
    // owner. The client must have its player by then.
    return *Server().objects.Find(Client(client).LocalPlayer()->NetId())->Owner();
  }

  const Way way;
  std::filesystem::path folder;
  double time = 0;
  // Declared above the worlds and below time: members are destroyed in reverse order, so the
  // worlds go first, while the network still exists.
  MemoryNetwork network{[this] { return time; }};
  World server;
  std::deque<World> clients;
};
