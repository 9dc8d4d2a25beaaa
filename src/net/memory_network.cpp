/*
 * Carries packets between the ends of connections inside one process, with delay, jitter and loss
 * computed instead of measured. A send goes through Post, which works out the time of arrival and
 * puts a copy of the packet into the receiving host's heap; Service hands it to the listener once
 * the shared clock has reached that time. Opening and leaving travel the same way. Hosts find one
 * another through the network's State: servers by port, ends by connection id. An id is in ends
 * exactly as long as it is in the peers of its host, so both are entered and erased together.
 */
#include "net/memory_network.h"

#include <algorithm>
#include <map>
#include <random>
#include <unordered_map>

#include "engine/text.h"
#include "net/client_transport.h"
#include "net/server_transport.h"

namespace {
// Without delay and jitter the round trip is 0. The shortest pause still moves a lost packet
// forward, so the loop in Post that sends it again reaches its limit even at a loss of 1.
constexpr double shortestPause = 0.05, timeOut = 15;
}

class MemoryPacketHost;

struct MemoryNetwork::State {
  std::function<double()> clock;
  std::mt19937 random;
  ServerKey key = ServerKey::Generate();
  std::map<uint16_t, MemoryPacketHost*> servers;  // by port; every address is this process
  std::unordered_map<ConnectionId, MemoryPacketHost*> ends;  // of connections

  // The generator yields 0 to 4294967295, so the result is at least 0 and below 1: a loss of 0
  // drops nothing, a loss of 1 everything.
  double Share() { return random() / 4294967296.0; }
};

class MemoryPacketHost : public PacketHost {
 public:
  explicit MemoryPacketHost(MemoryNetwork& network) : network(network) {}
  // Leaving erases the peer, which ends the loop, and posts the news to the other end, so the
  // network must still exist here.
  ~MemoryPacketHost() override {
    while (!peers.empty()) Disconnect(peers.begin()->first);
    if (port) network.state->servers.erase(port);
  }

  void Listen(const std::string& address, uint16_t wantedPort) override;
  uint16_t Port() const override { return port; }
  ConnectionId Connect(const std::string& address, uint16_t port) override;
  void Service(Listener& listener) override;
  void Flush() override {}
  void Send(ConnectionId peer, Channel channel, Packet packet) override;
  bool HasRoom(ConnectionId peer) const override;
  void Welcome(ConnectionId) override {}
  void Disconnect(ConnectionId peer) override { Leave(peer, Arrival::Lost); }
  void Drop(ConnectionId peer) override { Leave(peer, Arrival::Dropped); }
  bool HasPeers() const override { return false; }  // what was sent is on its way by itself
  // Each way takes the delay plus half the jitter on average: delay 0.05 and jitter 0.02 give
  // 0.12.
  double RoundTripTime(ConnectionId) const override { return 2 * network.delay + network.jitter; }
  uint64_t BytesReceived() const override { return received; }
  double Now() const override { return network.state->clock(); }

 private:
  struct Peer {
    ConnectionId there;      // the other end
    double lastArrival = 0;  // of anything reliable, at the other end
    size_t coming = 0;       // packets on the way to this end
  };
  struct Arrival {
    double time;
    uint64_t order;
    enum Kind { Open, Data, Lost, Dropped } kind;
    ConnectionId peer;
    Channel channel;
    std::vector<uint8_t> data;

    // The earliest is on top of the heap.
    bool operator<(const Arrival& o) const {
      // The standard heap keeps the largest on top, so later counts as smaller. Equal times fall
      // back on the order of posting, which keeps reliable packets in sequence.
      return time != o.time ? time > o.time : order > o.order;
    }
  };

  void Leave(ConnectionId peer, Arrival::Kind how);
  void Post(Peer& peer, Arrival::Kind kind, Channel channel, Packet packet = {});
  void Arrive(double time, Arrival::Kind kind, ConnectionId peer, Channel channel, Packet packet);

  MemoryNetwork& network;
  uint16_t port = 0;
  std::unordered_map<ConnectionId, Peer> peers;
  std::vector<Arrival> arrivals;
  std::vector<std::vector<uint8_t>> spare;  // memory of packets that were read
  uint64_t arrivalCount = 0, received = 0;
};

void MemoryPacketHost::Listen(const std::string&, uint16_t wantedPort) {
  auto& servers = network.state->servers;
  if (servers.contains(wantedPort))
    throw std::runtime_error(
        Concat("The server cannot listen on port ", wantedPort, ": another program uses it"));
  port = wantedPort;
  if (port == 0)
    for (port = 50000; servers.contains(port);) ++port;
  servers[port] = this;
}

ConnectionId MemoryPacketHost::Connect(const std::string&, uint16_t serverPort) {
  auto& state = *network.state;
  ConnectionId here = NewConnectionId();
  auto found = state.servers.find(serverPort);
  if (found == state.servers.end()) return here;  // nobody answers
  ConnectionId there = NewConnectionId();
  auto& server = *found->second;
  state.ends[here] = this;
  state.ends[there] = &server;
  auto& toServer = peers[here] = {there};
  auto& toClient = server.peers[there] = {here};
  Post(toServer, Arrival::Open, Channel::Reliable);
  toClient.lastArrival = toServer.lastArrival;  // the answer leaves when the question has come
  server.Post(toClient, Arrival::Open, Channel::Reliable);
  return here;
}

void MemoryPacketHost::Post(Peer& peer, Arrival::Kind kind, Channel channel, Packet packet) {
  auto& state = *network.state;
  auto end = state.ends.find(peer.there);
  if (end == state.ends.end()) return;
  double time = Now() + network.delay + network.jitter * state.Share();
  // Each loss puts the arrival back by one pause: with delay 0.05 and no jitter the pause is 0.2,
  // so two losses make it 0.45 instead of 0.05.
  if (channel == Channel::Reliable) {
    // As the real one, after twice the round trip each time.
    double limit = Now() + timeOut, pause = std::max(2 * RoundTripTime(peer.there), shortestPause);
    while (time < limit && state.Share() < network.loss) time += pause;
    // A reliable packet never overtakes an earlier one: if that comes at 0.45, one worked out for
    // 0.3 waits until then too.
    time = peer.lastArrival = std::max(peer.lastArrival, time);
    // The connection has failed for both ends: this host gets a Lost under its own id, and what
    // would have been the packet becomes a Lost for the other.
    if (time >= limit) {
      auto here = end->second->peers.at(peer.there).there;
      Arrive(time, Arrival::Lost, here, channel, {});
      kind = Arrival::Lost;
    }
  } else if (state.Share() < network.loss) {
    return;
  }
  // Counted after loss is settled, at the receiving end, so that HasRoom sees just what Service
  // there still has to read.
  if (kind == Arrival::Data) ++end->second->peers.at(peer.there).coming;
  end->second->Arrive(time, kind, peer.there, channel, packet);
}

void MemoryPacketHost::Arrive(double time, Arrival::Kind kind, ConnectionId peer, Channel channel,
                              Packet packet) {
  std::vector<uint8_t> data;
  if (!spare.empty()) {
    data = std::move(spare.back());
    spare.pop_back();
  }
  data.assign(packet.begin(), packet.end());
  arrivals.push_back({time, ++arrivalCount, kind, peer, channel, std::move(data)});
  std::push_heap(arrivals.begin(), arrivals.end());
}

void MemoryPacketHost::Service(Listener& listener) {
  while (!arrivals.empty() && arrivals.front().time <= Now()) {
    std::pop_heap(arrivals.begin(), arrivals.end());
    // Taken off the heap before the listener hears of it, since a callback may send or leave and
    // so change arrivals.
    Arrival arrival = std::move(arrivals.back());
    arrivals.pop_back();
    if (auto peer = peers.find(arrival.peer); peer != peers.end()) {
      switch (arrival.kind) {
        case Arrival::Open:
          listener.OnPeerOpen(arrival.peer, "127.0.0.1");
          break;
        case Arrival::Data:
          --peer->second.coming;
          received += arrival.data.size();
          listener.OnPacket(arrival.peer, arrival.channel, arrival.data);
          break;
        case Arrival::Lost:
        case Arrival::Dropped:
          peers.erase(arrival.peer);
          network.state->ends.erase(arrival.peer);
          listener.OnPeerLost(arrival.peer, arrival.kind == Arrival::Dropped);
          break;
      }
    }
    spare.push_back(std::move(arrival.data));
  }
}

void MemoryPacketHost::Send(ConnectionId id, Channel channel, Packet packet) {
  if (auto peer = peers.find(id); peer != peers.end())
    Post(peer->second, Arrival::Data, channel, packet);
}

bool MemoryPacketHost::HasRoom(ConnectionId id) const {
  const auto peer = peers.find(id);
  if (peer == peers.end()) return true;
  const auto end = network.state->ends.find(peer->second.there);
  return end == network.state->ends.end() ||
         end->second->peers.at(peer->second.there).coming < mostOnTheWay;
}

// The farewell is posted as reliable, so reliable data sent before it arrives first. Whatever is
// still under way to this end finds no peer in Service and is discarded.
void MemoryPacketHost::Leave(ConnectionId id, Arrival::Kind how) {
  auto peer = peers.find(id);
  if (peer == peers.end()) return;
  Post(peer->second, how, Channel::Reliable);
  peers.erase(peer);
  network.state->ends.erase(id);
}

MemoryNetwork::MemoryNetwork(std::function<double()> clock, uint32_t seed)
    : state(std::make_unique<State>()) {
  state->clock = std::move(clock);
  state->random.seed(seed);
}

MemoryNetwork::~MemoryNetwork() = default;

std::unique_ptr<ServerTransport> MemoryNetwork::MakeServer(int maxConnections) {
  return std::make_unique<SecureServerTransport>(SecureServerTransport::Parts{
      .makeHost = [this] { return std::make_unique<MemoryPacketHost>(*this); },
      .loadKey = [this] { return state->key; },
      .maxConnections = maxConnections,
      .hasThread = false});
}

std::unique_ptr<ClientTransport> MemoryNetwork::MakeClient(KnownServers servers) {
  return std::make_unique<SecureClientTransport>(std::make_unique<MemoryPacketHost>(*this),
                                                 std::move(servers));
}
