/*
 * Checks the transports in two forms, ENet over loopback and a network in memory whose clock the
 * tests move. The Transport suite puts both through the same cases; the tests after it need one
 * form only. The ends are mostly driven by hand with Poll and Flush, and callbacks write down what
 * happened, so that messages and closings can be compared in their order. Some of the last tests
 * talk to the server through a bare ENet host or socket, to send, or leave unanswered, what a game
 * client would not.
 */
#include "net/transport.h"

#include <arpa/inet.h>
#include <enet/enet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <list>
#include <map>
#include <random>
#include <thread>

#include "engine/clock.h"
#include "engine/log.h"
#include "engine/text.h"
#include "net/memory_network.h"
#include "net/secure_channel.h"

namespace {
using Bytes = std::vector<uint8_t>;

Bytes ToBytes(std::string_view text) { return {text.begin(), text.end()}; }

struct Client {
  std::unique_ptr<ClientTransport> transport;
  std::vector<std::string> heard;  // what has happened, in order

  explicit Client(std::unique_ptr<ClientTransport> made) : transport(std::move(made)) {
    transport->onOpen = [this] { heard.push_back("open"); };
    transport->onMessage = [this](Channel, auto message) {
      heard.emplace_back(message.begin(), message.end());
    };
    transport->onClose = [this](const std::string& reason) {
      heard.push_back("closed: " + reason);
    };
  }
  // The callbacks capture this, so a Client has to stay where it was built. The deleted copy also
  // rules out a move; the fixture keeps its clients in a std::list, whose elements never change
  // place.
  Client(const Client&) = delete;
  void Send(std::string_view text, Channel channel = Channel::Reliable) {
    transport->Send(channel, ToBytes(text));
  }
};

// A server that repeats what it hears, over loopback or in memory.
class Transport : public testing::TestWithParam<bool> {
 protected:
  Transport() {
    // Without an old file the loopback server has to make its key anew. The handlers are set
    // before Start, so no event can come too early for them.
    std::filesystem::remove(keyFile);
    server = MakeServer();
    server->onOpen = [this](ConnectionId id, const std::string& address) {
      EXPECT_EQ(address, "127.0.0.1");
      connections.push_back(id);
    };
    server->onMessage = [this](ConnectionId id, Channel channel, auto message) {
      server->Send(id, channel, message);
    };
    // Appended, not assigned: a connection reported closed twice would read "EnoughEnough" and
    // fail the comparison.
    server->onClose = [this](ConnectionId id, const std::string& reason) { closed[id] += reason; };
    server->Start("127.0.0.1", 0);
  }

  bool InMemory() const { return GetParam(); }
  std::unique_ptr<ServerTransport> MakeServer() {
    return InMemory() ? network.MakeServer(3) : MakeServerTransport(keyFile, 3);
  }
  Client& AddClient(KnownServers servers = {}) {
    return clients.emplace_back(InMemory() ? network.MakeClient(std::move(servers))
                                           : MakeClientTransport(std::move(servers)));
  }
  Client& AddConnected() {
    Client& client = AddClient();
    client.transport->Connect("127.0.0.1", server->Port());
    // Counted before the first Frame. The wait covers both ends, for one may know of the
    // connection before the other; tests that waited for the client alone could find no id in
    // connections.
    size_t before = connections.size();
    EXPECT_TRUE(
        RunUntil([&] { return client.transport->IsConnected() && connections.size() > before; }));
    client.heard.clear();
    return client;
  }
  // All ends poll before any of them flushes, so an answer sent from a handler can leave in the
  // same frame. A frame is 0.01 seconds on the clock in memory and at least 2 real milliseconds
  // over loopback.
  void Frame() {
    server->Poll();
    for (auto& client : clients) client.transport->Poll();
    server->Flush();
    for (auto& client : clients) client.transport->Flush();
    time += 0.01;
    if (!InMemory()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  bool RunUntil(auto condition) {
    // 2000 frames make 20 seconds in memory and 4 or more over loopback; a condition that is never
    // met ends in false, not in a hang.
    for (int i = 0; i < 2000 && !condition(); ++i) Frame();
    return condition();
  }

  std::string keyFile = testing::TempDir() + "transport_test_key" + std::to_string(getpid());
  double time = 0;
  MemoryNetwork network{[this] { return time; }};
  std::unique_ptr<ServerTransport> server;
  std::list<Client> clients;
  std::vector<ConnectionId> connections;
  std::map<ConnectionId, std::string> closed;
};
}  // namespace

INSTANTIATE_TEST_SUITE_P(, Transport, testing::Bool(),
                         [](auto& info) { return info.param ? "Memory" : "Loopback"; });

TEST_P(Transport, KeepsTheOrderAndDeliversEveryMessageWhole) {
  Client& client = AddConnected();
  // The empty text must arrive as a message of its own, and "last" may not overtake the long one
  // before it.
  std::vector<std::string> sent = {"", "first", std::string(200'000, 'x'), "last"};
  for (auto& text : sent) client.Send(text);
  EXPECT_TRUE(RunUntil([&] { return client.heard.size() == sent.size(); }));
  EXPECT_EQ(client.heard, sent);

  client.Send("quick", Channel::Unreliable);
  EXPECT_TRUE(RunUntil([&] { return client.heard.back() == "quick"; }));
  Bytes large(SecureChannel::longestFromServer, 'y');
  server->Send(connections[0], Channel::Reliable, large);
  EXPECT_TRUE(RunUntil([&] { return client.heard.back().size() == large.size(); }));
  EXPECT_ANY_THROW(client.transport->Send(Channel::Reliable, large));
}

TEST_P(Transport, ClosingDeliversWhatWasSentAndTheReason) {
  Client &first = AddConnected(), &second = AddConnected(), &third = AddConnected();
  // Handlers may close any connection, their own included.
  server->onMessage = [&](ConnectionId id, Channel channel, auto) {
    server->Send(id, channel, ToBytes("bye"));
    for (ConnectionId each : connections) server->Close(each, "Enough");
    EXPECT_FALSE(server->IsOpen(id));
    server->Send(id, channel, ToBytes("too late"));
  };
  // For "a" the handler answers, closes all three connections, its own included, and sends once
  // more to no effect. Should "b" still be handled, that answer must be dropped too: second hears
  // a single "bye".
  second.Send("a"), second.Send("b");
  EXPECT_TRUE(RunUntil(
      [&] { return !first.heard.empty() && !second.heard.empty() && !third.heard.empty(); }));
  // Five more frames would bring in anything that was still sent after the close.
  for (int i = 0; i < 5; ++i) Frame();
  EXPECT_EQ(first.heard, std::vector<std::string>{"closed: Enough"});
  EXPECT_EQ(second.heard, (std::vector<std::string>{"bye", "closed: Enough"}));
  EXPECT_EQ(third.heard, first.heard);
  for (ConnectionId id : connections) EXPECT_EQ(closed[id], "Enough");
}

TEST_P(Transport, ClosingDeliversMoreThanIsOnTheWayAtOnce) {
  Client& client = AddConnected();
  const std::string large(5'000'000, 'x');
  server->Send(connections[0], Channel::Reliable, ToBytes(large));
  // Close comes before a single frame has run, with five million bytes still to deliver. It must
  // let them go first and give the reason last.
  server->Close(connections[0], "Enough");
  EXPECT_TRUE(RunUntil([&] { return client.heard.size() == 2; }));
  EXPECT_EQ(client.heard, (std::vector<std::string>{large, "closed: Enough"}));

  AddConnected();
  size_t heard = 0;
  server->onMessage = [&](ConnectionId, Channel, auto message) { heard += message.size(); };
  // Now the other way: 15 times 200,000 bytes and then Disconnect, with no frame between. By the
  // time the server reports the close, all 3,000,000 must have reached the handler.
  for (int i = 0; i < 15; ++i) clients.back().Send(large.substr(0, 200'000));
  clients.back().transport->Disconnect();
  EXPECT_TRUE(RunUntil([&] { return !closed[connections[1]].empty(); }));
  EXPECT_EQ(heard, 3'000'000u);
}

TEST_P(Transport, ClientsLeaveReturnAndGetNewIds) {
  Client& client = AddConnected();
  std::string got;
  server->onMessage = [&](ConnectionId, Channel, auto message) {
    got.assign(message.begin(), message.end());
  };
  client.Send("parting words");
  client.transport->Disconnect();
  // No frame runs between leaving and returning, so the parting words have to arrive although the
  // client already asks for a new connection. The server sees two connections with different ids.
  client.transport->Connect("127.0.0.1", server->Port());
  EXPECT_TRUE(RunUntil([&] { return client.heard.size() == 2 && connections.size() == 2; }));
  EXPECT_EQ(client.heard, (std::vector<std::string>{"closed: Disconnected", "open"}));
  EXPECT_EQ(got, "parting words");
  EXPECT_TRUE(RunUntil([&] { return !closed.empty(); }));
  EXPECT_EQ(closed[connections[0]], "The client has left");
  EXPECT_NE(connections[0], connections[1]);

  client.Send("last words");
  // Destroying the transport right after Send must be enough for the last message to arrive. The
  // reference client may not be used from here on.
  clients.clear();  // the program ends
  EXPECT_TRUE(RunUntil([&] { return closed.size() == 2; }));
  EXPECT_EQ(got, "last words");
}

TEST_P(Transport, RefusesMoreThanItHoldsAndAPortInUse) {
  for (int i = 0; i < 3; ++i) AddConnected();
  // The fourth client of a server made with room for three. It hears the reason and becomes
  // inactive, and the server never reports it as open.
  Client& late = AddClient();
  late.transport->Connect("127.0.0.1", server->Port());
  EXPECT_TRUE(RunUntil([&] { return !late.transport->IsActive(); }));
  EXPECT_EQ(late.heard.back(), "closed: The server is full");
  EXPECT_EQ(connections.size(), 3u);

  auto other = MakeServer();
  try {
    other->Start("127.0.0.1", server->Port());
    FAIL();
  } catch (const std::runtime_error& error) {
    EXPECT_TRUE(std::string(error.what()).ends_with("another program uses it")) << error.what();
  }
}

TEST_P(Transport, StoppingDeliversWhatWasSentAndTheServerStartsAgain) {
  Client& client = AddConnected();
  uint16_t port = server->Port();
  server->Send(connections[0], Channel::Reliable, Bytes(100'000, 'z'));
  // In memory Stop needs no client that polls, so this begins as true and the thread ends without
  // a single Poll.
  std::atomic<bool> stopped = InMemory();
  std::thread player([&] {  // over the network the server waits for its clients
    while (!stopped) client.transport->Poll();
  });
  server->Stop("Maintenance");
  stopped = true;
  // Joined before heard is read below, because Poll fills it from the other thread.
  player.join();
  EXPECT_EQ(closed[connections[0]], "Maintenance");
  EXPECT_TRUE(RunUntil([&] { return client.heard.size() == 2; }));
  EXPECT_EQ(client.heard[0].size(), 100'000u);
  EXPECT_EQ(client.heard[1], "closed: Maintenance");
  server->Start("127.0.0.1", port);
  AddConnected();
}

TEST_P(Transport, PinsTheKeyOfAServer) {
  std::map<std::string, std::string> store;
  KnownServers known{.get = [&](auto& name) { return store[name]; },
                     .set = [&](auto& name, auto& key) { store[name] = key; }};
  Client& client = AddClient(known);
  auto connect = [&] {
    client.heard.clear();
    client.transport->Connect("127.0.0.1", server->Port());
    // Connecting anew first closes the connection that is still open, which is heard as "closed:
    // Disconnected"; the wait skips that and takes what comes next.
    RunUntil(
        [&] { return !client.heard.empty() && client.heard.back() != "closed: Disconnected"; });
    return client.heard.back();
  };
  EXPECT_EQ(connect(), "open");
  std::string& key = store.at(Concat("127.0.0.1:", server->Port()));
  EXPECT_EQ(key.size(), 64u);
  EXPECT_EQ(connect(), "open");
  // key refers into store, so this changes the remembered key itself. Choosing between 0 and 1
  // makes sure that the character differs.
  key[5] = key[5] == '0' ? '1' : '0';
  std::string wrong = key;
  EXPECT_TRUE(connect().starts_with("closed: The server's key has changed."));
  EXPECT_FALSE(client.transport->IsActive());
  // The store still holds the altered key: a mismatch must not replace it with the one the server
  // shows.
  EXPECT_EQ(key, wrong);
}

TEST(MemoryNetwork, DelaysLosesAndTimesOut) {
  double time = 0;
  MemoryNetwork network([&] { return time; }, 7);
  network.delay = 0.1, network.jitter = 0.05, network.loss = 0.2;
  auto server = network.MakeServer();
  Client client(network.MakeClient());
  std::vector<int> reliable, unreliable;
  std::string closed = "not yet";
  double earliest = 1;
  server->onMessage = [&](ConnectionId, Channel channel, auto message) {
    (channel == Channel::Reliable ? reliable : unreliable).push_back(message[0]);
    // Once time is reset below, message i leaves at i * 0.02, so this is its time on the way:
    // number 10 leaves at 0.2 and, if heard at 0.32, took 0.12. The shortest may not be below the
    // delay of 0.1; the check for 0.099 allows for rounding.
    earliest = std::min(earliest, time - message[0] * 0.02);
  };
  server->onClose = [&](ConnectionId, const std::string& reason) { closed = reason; };
  server->Start("", 1);
  client.transport->Connect("", 1);
  auto frame = [&] {
    server->Poll(), client.transport->Poll();
    server->Flush(), client.transport->Flush();
    time += 0.02;
  };
  while (!client.transport->IsConnected()) frame();
  EXPECT_GE(time, 0.4);  // twice there and back

  time = 0;
  for (uint8_t i = 0; i < 100; ++i) {
    client.transport->Send(Channel::Reliable, Bytes{i});
    client.transport->Send(Channel::Unreliable, Bytes{i});
    frame();
  }
  while (time < 10) frame();
  EXPECT_EQ(reliable.size(), 100u);
  EXPECT_TRUE(std::ranges::is_sorted(reliable));
  // With a fifth lost, about 80 of the 100 are expected, and the bounds leave room for chance on
  // both sides. The reliable ones must all come in spite of the loss, and in order.
  EXPECT_GT(unreliable.size(), 60u);
  EXPECT_LT(unreliable.size(), 95u);
  EXPECT_GE(earliest, 0.099);

  network.loss = 1;  // the cable is cut
  client.Send("anybody?");
  while (time < 40) frame();
  EXPECT_EQ(client.heard.back(), "closed: ");
  EXPECT_EQ(closed, "");
  time = 0;
  // The network still loses everything and no server was started at port 2, so the attempt has to
  // give up by itself after ten seconds.
  client.transport->Connect("", 2);
  while (client.transport->IsActive()) frame();
  EXPECT_NEAR(time, 10, 0.1);
  EXPECT_EQ(client.heard.back(), "closed: ");
}

TEST(MemoryNetwork, ASlowClientMayTakeItsTimeUntilTooMuchWaits) {
  LogCapture log;
  double time = 0;
  MemoryNetwork network([&] { return time; });
  auto server = network.MakeServer();
  std::vector<ConnectionId> connections;
  std::map<ConnectionId, double> closed;
  server->onOpen = [&](ConnectionId id, auto&) { connections.push_back(id); };
  server->onClose = [&](ConnectionId id, auto&) { closed[id] = time; };
  server->Start("", 1);
  Client slow(network.MakeClient()), quick(network.MakeClient());
  // One after the other, so that connections[0] is the slow client and connections[1] the quick
  // one.
  for (Client* client : {&slow, &quick}) {
    client->transport->Connect("", 1);
    while (!client->transport->IsConnected())
      server->Poll(), client->transport->Poll(), client->transport->Flush();
    server->Poll();
    client->heard.clear();
  }

  // Both get the same news every second; the slow one reads every ten.
  size_t said = 0;
  // Each turn is one second: both are sent the news, quick must have it within the same turn, and
  // slow polls only in seconds that end in 9.
  const auto pass = [&](int seconds, size_t newsSize, bool slowReads = true) {
    for (const double end = time + seconds; time < end; ++time) {
      server->Send(connections, Channel::Reliable, Bytes(newsSize));
      server->Flush(), server->Poll();
      quick.transport->Poll();
      EXPECT_EQ(quick.heard.size(), ++said);
      if (slowReads && int(time) % 10 == 9) slow.transport->Poll();
    }
  };
  // One message more for the slow client alone, hence said + 1 below. The last of the 200 turns is
  // second 199, in which it reads, so nothing is left waiting when the numbers are compared.
  server->Send(connections[0], Channel::Reliable, Bytes(SecureChannel::longestFromServer));
  pass(200, 4000);
  EXPECT_EQ(slow.heard.size(), said + 1);
  EXPECT_TRUE(closed.empty());

  const double stopsReading = time;
  pass(200, 10'000, false);  // the 64 that may be on the way, and a megabyte
  ASSERT_TRUE(closed.contains(connections[0]));
  EXPECT_LT(closed[connections[0]] - stopsReading, 64 + 16);
  EXPECT_EQ(closed.size(), 1u);
  slow.transport->Poll();
  EXPECT_EQ(slow.heard.back(), "closed: Your connection is too slow. Log in again.");
}

TEST(LoopbackTransport, NoiseFromOutsideDisturbsNobody) {
  LogCapture log;
  auto server = MakeServerTransport(testing::TempDir() + "noise_test_key");
  server->onMessage = [&](ConnectionId id, Channel channel, auto message) {
    server->Send(id, channel, message);
  };
  server->Start("127.0.0.1", 0);
  Client client(MakeClientTransport({}));
  client.transport->Connect("127.0.0.1", server->Port());

  int noise = socket(AF_INET, SOCK_DGRAM, 0);
  sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(server->Port())};
  inet_pton(AF_INET, "127.0.0.1", &address.sin_addr);
  std::mt19937 random(3);
  size_t echoes = 0;
  for (int i = 0; i < 1000 && echoes < 50; ++i) {
    for (int k = 0; k < 20; ++k) {
      Bytes packet(k < 10 ? random() % 200 : 5000);  // the latter are too long to be taken
      std::ranges::generate(packet, std::ref(random));
      if (packet.size() > 2 && k % 2) packet[0] &= 0x0f, packet[1] = 0;  // one of the first peers
      sendto(noise, packet.data(), packet.size(), 0, reinterpret_cast<sockaddr*>(&address),
             sizeof address);
    }
    client.Send(Concat("message ", i));
    client.transport->Flush();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    server->Poll(), server->Flush();
    client.transport->Poll();
    echoes =
        std::ranges::count_if(client.heard, [](auto& text) { return text.starts_with("message"); });
  }
  close(noise);
  EXPECT_GE(echoes, 50u);
  EXPECT_TRUE(client.transport->IsConnected());
  // Not one line: noise from strangers must not fill the log.
  EXPECT_TRUE(log.Lines().empty());
}

TEST(LoopbackTransport, AnAddressCannotTakeAllPlaces) {
  LogCapture log;
  auto server = MakeServerTransport(testing::TempDir() + "hoarder_test_key", 50);
  server->Start("127.0.0.1", 0);
  ENetAddress address{0, server->Port()};
  enet_address_set_host_ip(&address, "127.0.0.1");
  ENetHost* hoarder = enet_host_create(nullptr, 200, 2, 0, 0);
  for (int i = 0; i < 200; ++i) enet_host_connect(hoarder, &address, 2, 0);
  enet_host_flush(hoarder);  // and it never listens to the answers
  // The hoarder has asked for 200 connections where there are 50 places, and this client comes
  // from the same address. It still has to find a place.
  Client client(MakeClientTransport({}));
  client.transport->Connect("127.0.0.1", server->Port());
  for (int i = 0; i < 5000 && client.heard.empty(); ++i) {
    client.transport->Poll();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  EXPECT_EQ(client.heard, std::vector<std::string>{"open"});
  EXPECT_TRUE(log.Contains("127.0.0.1 asks for more connections than it opens"));
  enet_host_destroy(hoarder);
}

// Connects as the game does, and says nothing that makes sense.
class Stranger {
 public:
  explicit Stranger(uint16_t port) {
    ENetAddress address{0, port};
    enet_address_set_host_ip(&address, "127.0.0.1");
    server = enet_host_connect(host, &address, 2, 0);
    ENetEvent event;
    // Nobody polls the server in the tests with a Stranger, so they count on it to answer by
    // itself once started. The flush sends the acknowledgement that completes the connection.
    EXPECT_GT(enet_host_service(host, &event, 5000), 0);
    enet_host_flush(host);
  }
  ~Stranger() {
    enet_peer_disconnect_now(server, 0);
    enet_host_destroy(host);
  }
  Stranger(const Stranger&) = delete;

  // Seconds until the server wants an answer, which it doesn't get.
  double AwaitQuestion() {
    const Stopwatch watch;
    uint8_t data[4096] = {};
    ENetBuffer buffer{data, sizeof data};
    // Packets are read straight from the socket, so ENet on this side never sees or acknowledges
    // them. Its header begins with two bytes, the high one first, whose top bit is set when the
    // packet holds something to be acknowledged; 0x8000 >> 8 = 0x80 finds that bit in data[0].
    while (watch.Seconds() < 10 && !(data[0] & ENET_PROTOCOL_HEADER_FLAG_SENT_TIME >> 8)) {
      enet_uint32 condition = ENET_SOCKET_WAIT_RECEIVE;
      enet_socket_wait(host->socket, &condition, 100);
      enet_socket_receive(host->socket, nullptr, &buffer, 1);
    }
    return watch.Seconds();
  }

  ENetHost* host = enet_host_create(nullptr, 1, 2, 0, 0);
  ENetPeer* server;
};

TEST(LoopbackTransport, WhoIsHeardOfAgainGetsWhatHeMissed) {
  auto server = MakeServerTransport(testing::TempDir() + "outage_test_key");
  server->Start("127.0.0.1", 0);
  Stranger client(server->Port());
  client.AwaitQuestion();
  while (client.AwaitQuestion() < 0.7) {  // each pause is twice as long as the last
  }
  // The ping answers no question, but it shows that the client is alive. The last pause was at
  // least 0.7 seconds and the next would double to 1.4 or more, so a wait below 1 proves that the
  // server began again with short ones.
  enet_peer_ping(client.server);
  enet_host_flush(client.host);
  EXPECT_LT(client.AwaitQuestion(), 1);
}

TEST(LoopbackTransport, WhoAnsweredLateDoesNotWaitLongForWhatIsLost) {
  auto server = MakeServerTransport(testing::TempDir() + "pause_test_key");
  server->Start("127.0.0.1", 0);
  Stranger client(server->Port());
  ENetEvent event;
  for (const Stopwatch watch; watch.Seconds() < 1.5;) enet_host_service(client.host, &event, 10);
  // The server has measured short round trips until now; this silence makes the next answer about
  // two seconds late. ENet derives its pause before a repetition from the measured round trips,
  // and the last wait checks that one late answer doesn't stretch it too far.
  std::this_thread::sleep_for(std::chrono::seconds(2));
  enet_host_service(client.host, &event, 100);
  client.AwaitQuestion();
  enet_peer_ping(client.server);
  enet_host_flush(client.host);
  EXPECT_LT(client.AwaitQuestion(), 2.2);
}

TEST(LoopbackTransport, WhoSendsTooMuchOutOfTurnIsNotHeard) {
  auto server = MakeServerTransport(testing::TempDir() + "out_of_turn_test_key");
  server->Start("127.0.0.1", 0);
  Stranger stranger(server->Port());
  ++stranger.server->channels[0].outgoingReliableSequenceNumber;  // one is missing for ever
  constexpr size_t count = 4000;
  for (size_t i = 0; i < count; ++i)
    enet_peer_send(stranger.server, 0, enet_packet_create("", 1, ENET_PACKET_FLAG_RELIABLE));
  ENetEvent event;
  for (const Stopwatch watch; watch.Seconds() < 1;) enet_host_service(stranger.host, &event, 10);
  // What is not sent yet, plus what is sent but not acknowledged. Of 4000 more than 2000 must be
  // left, so the server stopped taking them, but fewer than 3100, so it did take over 900 first.
  const size_t unanswered = enet_list_size(&stranger.server->outgoingCommands) +
                            enet_list_size(&stranger.server->sentReliableCommands);
  EXPECT_GT(unanswered, count / 2);
  EXPECT_LT(unanswered, count - 900) << "as many as an honest line may have";
}

TEST(LoopbackTransport, WhoTakesNothingIsDropped) {
  LogCapture log;
  auto server = MakeServerTransport(testing::TempDir() + "swamped_test_key");
  ConnectionId slow = 0;
  bool isClosed = false;
  server->onOpen = [&](ConnectionId id, auto&) { slow = id; };
  server->onClose = [&](ConnectionId, auto&) { isClosed = true; };
  server->Start("127.0.0.1", 0);
  Client client(MakeClientTransport({}));
  client.transport->Connect("127.0.0.1", server->Port());
  const auto serveUntil = [&](auto&& condition) {
    for (int i = 0; i < 2500 && !condition(); ++i) {
      server->Poll(), server->Flush();
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
  };
  // The comma polls the client and then yields slow, which is 0 until onOpen has run. Afterwards
  // the client isn't polled until the server has given it up, so it takes nothing of the three
  // long messages.
  serveUntil([&] { return client.transport->Poll(), slow; });
  for (int i = 0; i < 3; ++i)
    server->Send(slow, Channel::Reliable, Bytes(SecureChannel::longestFromServer));
  serveUntil([&] { return isClosed; });
  EXPECT_TRUE(isClosed) << "long before its time is out";
  EXPECT_TRUE(log.Contains("it doesn't take what it is sent"));
  serveUntil([&] { return client.transport->Poll(), !client.transport->IsActive(); });
  EXPECT_EQ(client.heard.back(), "closed: Your connection is too slow. Log in again.");
}

// Someone who knows how packets travel, but not what belongs in them.
TEST(LoopbackTransport, AHostileClientLosesOnlyItsOwnConnection) {
  LogCapture log;
  auto server = MakeServerTransport(testing::TempDir() + "hostile_test_key");
  int opened = 0, closed = 0;
  std::string heard;
  server->onOpen = [&](ConnectionId, auto&) { ++opened; };
  server->onClose = [&](ConnectionId, auto&) { ++closed; };
  server->onMessage = [&](ConnectionId, Channel, auto message) {
    heard.assign(message.begin(), message.end());
  };
  server->Start("127.0.0.1", 0);
  Client client(MakeClientTransport({}));
  client.transport->Connect("127.0.0.1", server->Port());

  constexpr int hostileCount = 40;
  std::mt19937 random(4);
  ENetHost* hostile = enet_host_create(nullptr, hostileCount, 2, 0, 0);
  ENetAddress address{0, server->Port()};
  enet_address_set_host_ip(&address, "127.0.0.1");
  for (int i = 0; i < hostileCount; ++i) enet_host_connect(hostile, &address, 2, 0);
  int disconnected = 0;
  for (int i = 0; i < 2000 && (disconnected < hostileCount || !opened); ++i) {
    ENetEvent event;
    while (enet_host_service(hostile, &event, 0) > 0) {
      if (event.type == ENET_EVENT_TYPE_RECEIVE) enet_packet_destroy(event.packet);
      if (event.type == ENET_EVENT_TYPE_DISCONNECT) ++disconnected;
      if (event.type != ENET_EVENT_TYPE_CONNECT) continue;
      // Half of them begin as the game does and lose the thread later.
      SecureChannel beginning;
      auto hello = *beginning.NextPacket(Channel::Reliable);
      if (random() % 2)
        enet_peer_send(event.peer, 0,
                       enet_packet_create(hello.data(), hello.size(), ENET_PACKET_FLAG_RELIABLE));
      Bytes noise(random() % 30'000);
      std::ranges::generate(noise, std::ref(random));
      // The same noise goes to both channels. On channel 0 it arrives after the hello, if there
      // was one, since ENet keeps the order of reliable packets within a channel.
      for (enet_uint8 channel : {1, 0})
        enet_peer_send(event.peer, channel,
                       enet_packet_create(noise.data(), noise.size(), ENET_PACKET_FLAG_RELIABLE));
    }
    server->Poll(), server->Flush();
    client.transport->Poll();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  enet_host_destroy(hostile);
  client.Send("still here");
  client.transport->Flush();
  for (int i = 0; i < 1000 && heard.empty(); ++i) {
    server->Poll();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  EXPECT_EQ(heard, "still here");
  // The one that opened is the honest client. Peers that never complete the opening must cause
  // neither onOpen nor onClose.
  EXPECT_EQ(opened, 1);
  EXPECT_EQ(closed, 0);
  EXPECT_EQ(disconnected, hostileCount);
  EXPECT_LE(log.Lines().size(), size_t(hostileCount));
}
