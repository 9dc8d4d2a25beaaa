/*
 * Checks the limits on how many connections and messages one address may send to a server. Some
 * tests call ConnectionFloodGuard directly with times of their own choice; others start a server
 * on a DeafTransport and call its callbacks as a network would. The server owns that transport,
 * and the test keeps a plain pointer to it.
 */
#include <gtest/gtest.h>

#include "engine/log.h"
#include "net/record.h"
#include "net/session_messages.h"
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
  // Has to be set before the server starts, because the start calls it and so fills in the pointer
  // that the loop below uses.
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
  // The flag followed by false leaves the usual limit in place.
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
  for (int i = 0; i < 12; ++i)
    EXPECT_EQ(guard.AdmitsRegistration("203.0.113.5", 29.9), i < 8) << "counted apart";
  // The window began with the attempt at 0 and is over 30 seconds later; the refused attempt at
  // 29.9 does not prolong it.
  EXPECT_TRUE(guard.Admits("203.0.113.5", 30));
}

TEST(MessageFlood, ClosesWhoSendsFarMoreThanAnyGame) {
  const std::vector<uint8_t> unreadable;
  Writer question;
  EncodeMessage(question, TimeQuestion{});
  struct {
    const char* who;
    double freeze, seconds;    // everything waits for that long, then goes on
    int readable, unreadable;  // a second
    bool staysOpen;
  } cases[] = {
      {"an honest player", 10, 60, 60, 0, true},
      {"one whose calls are forged", 10, 60, 60, 100, true},
      {"too many questions", 0, 30, 3000, 0, false},
      {"empty messages", 0, 1, 0, 100'000, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.who);
    LogCapture log;
    World world;
    WorldScope scope(world);
    DeafTransport* transport = nullptr;
    NetServer& server = NetServer::Current();
    server.makeTransport = [&] {
      auto made = std::make_unique<DeafTransport>();
      transport = made.get();
      return made;
    };
    server.Start("", 0);
    transport->onOpen(1, "203.0.113.5");
    const auto send = [&](double seconds) {
      for (int i = 0; i < seconds * c.readable; ++i)
        transport->onMessage(1, Channel::Reliable, question.Bytes());
      for (int i = 0; i < seconds * c.unreadable; ++i)
        transport->onMessage(1, Channel::Reliable, unreadable);
    };
    // Both calls belong to the if. After ten frozen seconds an honest player's 10 × 60 = 600
    // messages come in at once, and that must not close the connection.
    if (c.freeze) world.Step(c.freeze), send(c.freeze);
    for (int second = 0; second < c.seconds; ++second) world.Step(1), send(1);
    EXPECT_EQ(server.ConnectionCount() == 1, c.staysOpen);
    // One line if the connection was closed and none if not, even though messages keep coming
    // after the closing.
    EXPECT_EQ(log.Count("Closed the connection from 203.0.113.5"), !c.staysOpen);
    EXPECT_LE(log.Lines().size(), c.seconds + 2) << "one line a second";
  }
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
  // Both places are taken and the visitor's window is still running, so a new address is turned
  // away. At 61 the visitor makes room, while the flooder is kept and still refused.
  EXPECT_FALSE(guard.Admits("late", 29));
  EXPECT_TRUE(guard.Admits("late", 61)) << "the visitor has been quiet for long";
  EXPECT_FALSE(guard.Admits("flooder", 0.5));
  guard.CleanUp(1000);
  EXPECT_EQ(guard.TrackedCount(), 1) << "who flooded stays known while there is room";
}
}  // namespace
