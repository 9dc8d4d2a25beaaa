#include <gtest/gtest.h>

#include "engine/log.h"
#include "server/connection_flood_guard.h"
#include "server/game_network_manager.h"
#include "server/lone_server.h"

namespace {
// How many of 300 connections from one address a server lets in.
size_t Admitted(const std::vector<std::string>& arguments, const std::string& address) {
  LogCapture quiet;
  World world({.arguments = arguments});
  WorldScope scope(world);
  DeafTransport* transport = nullptr;
  NetServer::Current().makeTransport = [&] {
    auto made = std::make_unique<DeafTransport>();
    transport = made.get();
    return made;
  };
  world.Create("NetworkManager").Add<GameNetworkManager>().StartDedicatedServer();
  for (ConnectionId id = 1; id <= 300; ++id) transport->onOpen(id, address);
  return NetServer::Current().ConnectionCount();
}

TEST(ConnectionFlood, OneAddressGetsEightConnectionsUnlessLoadIsTested) {
  EXPECT_EQ(Admitted({}, "203.0.113.5"), 8);
  EXPECT_EQ(Admitted({"-loadtest", "false"}, "203.0.113.5"), 8);
  EXPECT_EQ(Admitted({"-loadtest"}, "203.0.113.5"), 200);
  EXPECT_EQ(Admitted({"-AllowLoadBots", "-headless"}, "203.0.113.5"), 200);
  EXPECT_EQ(Admitted({}, "::ffff:127.0.0.1"), 300);
}

TEST(ConnectionFlood, AddressIsShutOutUntilItsWindowIsOver) {
  World world;
  WorldScope scope(world);
  LogCapture log;
  ConnectionFloodGuard guard;
  for (int i = 0; i < 8; ++i) EXPECT_TRUE(guard.Admits("203.0.113.5", i));
  EXPECT_FALSE(guard.Admits("203.0.113.5", 29.9));
  EXPECT_TRUE(log.Contains("CONNECTION FLOOD BLOCKED: 203.0.113.5 (9 attempts in 30s)"));
  EXPECT_TRUE(guard.Admits("203.0.113.6", 29.9));
  EXPECT_TRUE(guard.Admits("203.0.113.5", 30));
}

TEST(ConnectionFlood, FullMemoryMakesRoomForNewAddresses) {
  World world;
  WorldScope scope(world);
  LogCapture quiet;
  ConnectionFloodGuard guard;
  guard.maxTrackedIps = 2;
  guard.maxConnectionsPerIpPerWindow = 1;
  guard.Admits("flooder", 0);
  guard.Admits("flooder", 0);
  EXPECT_TRUE(guard.Admits("visitor", 0));
  EXPECT_FALSE(guard.Admits("late", 29));
  EXPECT_TRUE(guard.Admits("late", 61)) << "the visitor has been quiet for long";
  EXPECT_FALSE(guard.Admits("flooder", 0.5));
  guard.CleanUp(1000);
  EXPECT_EQ(guard.TrackedCount(), 1) << "who flooded stays known while there is room";
}
}  // namespace
