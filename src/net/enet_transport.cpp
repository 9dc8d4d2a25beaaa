#include <enet/enet.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <future>
#include <span>
#include <thread>
#include <unordered_map>

#include "engine/clock.h"
#include "engine/log.h"
#include "engine/text.h"
#include "net/client_transport.h"
#include "net/server_transport.h"

namespace {
constexpr uint32_t timeOut = 15000, pingInterval = 1000;  // milliseconds
constexpr size_t channels = 2;
constexpr uint32_t tooSlow = 1;                 // said when a peer is dropped
constexpr size_t mostPendingPerPeer = 1 << 20;  // bytes of packets that have come in part
// Beside those of the open connections: many may come at once, and those above the limit are let in
// just far enough to be told.
constexpr int placesToOpen = 500;
constexpr size_t fewestOpening = 3;     // an address may always have that many under way
constexpr size_t mostOutOfTurn = 1024;  // packets of a peer; 15 s of waiting for one bring 900
constexpr int mostRounds = 64;  // ENet stops at each newcomer, and a flood must not hold the thread
constexpr int serverBuffer = 4 << 20;  // of the socket: all clients may send at once

// Packets over UDP.
class ENetPacketHost : public PacketHost {
 public:
  // A client has a few peers: one server, and those that it is about to leave.
  explicit ENetPacketHost(size_t maxPeers) : maxPeers(maxPeers) {}
  ~ENetPacketHost() override {
    if (host) enet_host_destroy(host);
  }

  void Listen(const std::string& address, uint16_t port) override;
  uint16_t Port() const override { return host->address.port; }
  ConnectionId Connect(const std::string& address, uint16_t port) override;
  void Service(Listener& listener) override;
  void Flush() override {
    if (!host) return;
    KeepTime();
    enet_host_flush(host);
  }
  void Send(ConnectionId peer, Channel channel, Packet packet) override;
  bool HasRoom(ConnectionId peer) const override;
  void Welcome(ConnectionId peer) override;
  void Disconnect(ConnectionId peer) override;
  void Drop(ConnectionId peer) override;
  bool HasPeers() const override;
  double RoundTripTime(ConnectionId peer) const override;
  uint64_t BytesReceived() const override { return host ? host->totalReceivedData : 0; }
  double Now() const override {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
  }

 private:
  struct Peer {
    ENetPeer* peer;
    bool isWelcome = false;
  };
  using Entry = std::pair<const ConnectionId, Peer>;  // an ENetPeer's `data` leads to its own

  struct Lookup {  // the name service may take seconds and gets a thread
    ConnectionId peer;
    std::future<ENetAddress> address;
  };

  static Entry* EntryOf(const ENetPeer& peer) { return static_cast<Entry*>(peer.data); }
  static int Examine(ENetHost* host, ENetEvent*);
  static bool MakePlaceForNewcomer(ENetHost& host);
  static void RepeatSoon(ENetPeer& peer);
  static bool HasTooMuchOutOfTurn(const ENetPeer& peer);

  // ENet's own clock leaps whenever the machine's is put right.
  void KeepTime() const { enet_time_set(uint32_t(uint64_t(Now() * 1000))); }
  void Create(const ENetAddress* address);
  void Adopt(ENetPeer* peer, ConnectionId id);
  void ConnectFound(Listener& listener);
  void Handle(const ENetEvent& event, Listener& listener);
  void DropLost(Listener& listener);

  size_t maxPeers;
  ENetHost* host = nullptr;
  std::unordered_map<ConnectionId, Peer> peers;
  std::vector<Lookup> lookups;
  uint32_t lastLook = 0;  // for lost peers, on the host's clock
};

std::string TextOf(const ENetAddress& address) {
  char text[64] = "";
  enet_address_get_host_ip(&address, text, sizeof text);
  return text;
}

ENetAddress FindAddress(const std::string& name, uint16_t port) {
  ENetAddress address{ENET_HOST_ANY, port};
  if (enet_address_set_host(&address, name.c_str()) != 0) address.host = ENET_HOST_ANY;
  return address;
}
}  // namespace

void ENetPacketHost::Create(const ENetAddress* address) {
  host = enet_host_create(address, maxPeers, channels, 0, 0);
  if (!host) return;
  host->maximumPacketSize = SecureChannel::longestPacket;
  host->maximumWaitingData = mostPendingPerPeer;
  host->intercept = &Examine;
}

void ENetPacketHost::Listen(const std::string& name, uint16_t port) {
  ENetAddress address{ENET_HOST_ANY, port};
  if (!name.empty() && enet_address_set_host_ip(&address, name.c_str()) != 0)
    throw std::runtime_error(Concat("\"", name, "\" is no address to listen on"));
  Create(&address);
  if (!host) {
    const char* cause = errno == EADDRINUSE ? "another program uses it" : std::strerror(errno);
    throw std::runtime_error(Concat("The server cannot listen on ", name, ':', port, ": ", cause));
  }
  enet_socket_set_option(host->socket, ENET_SOCKOPT_RCVBUF, serverBuffer);
  enet_socket_set_option(host->socket, ENET_SOCKOPT_SNDBUF, serverBuffer);
}

// Looks at each packet before ENet does, which gets it if this returns 0.
int ENetPacketHost::Examine(ENetHost* host, ENetEvent*) {
  const std::span data(host->receivedData, host->receivedDataLength);
  if (data.size() < 2) return 1;
  const size_t id = (data[0] << 8 | data[1]) & ENET_PROTOCOL_MAXIMUM_PEER_ID;
  if (id == ENET_PROTOCOL_MAXIMUM_PEER_ID) return !MakePlaceForNewcomer(*host);
  if (id >= host->peerCount) return 1;
  ENetPeer& peer = host->peers[id];
  RepeatSoon(peer);
  return HasTooMuchOutOfTurn(peer);
}

// Whoever asks for a connection gets a place, answers or not, and keeps it for many seconds. An
// address may have a place for every four that are free, so it can't take them all. Once it has
// that many, or none is free, newcomers replace those who have not answered, and honest clients ask
// again.
bool ENetPacketHost::MakePlaceForNewcomer(ENetHost& host) {
  size_t opening = 0, free = 0;
  ENetPeer *silent = nullptr, *silentNeighbour = nullptr;
  for (ENetPeer& peer : std::span(host.peers, host.peerCount)) {
    if (peer.state == ENET_PEER_STATE_DISCONNECTED) {
      ++free;
      continue;
    }
    const Entry* entry = EntryOf(peer);
    const bool isSilent = !entry && peer.earliestTimeout;
    if (isSilent) silent = &peer;
    if (peer.address.host != host.receivedAddress.host || (entry && entry->second.isWelcome))
      continue;
    ++opening;
    if (isSilent) silentNeighbour = &peer;
  }
  if (opening > std::max(free / 4, fewestOpening)) {
    static thread_local OncePerSecond complaint;
    if (complaint.IsDue())
      LogWarning(TextOf(host.receivedAddress),
                 " asks for more connections than it opens: ", opening, " are under way");
    silent = silentNeighbour;
  } else if (free) {
    return true;
  }
  if (silent) enet_peer_reset(silent);
  return silent;
}

// After a pause of either program ENet believes that the line is slow, and it doubles the wait
// before each repetition: the line would stay dead for as long again. Whoever is heard of gets what
// he missed.
void ENetPacketHost::RepeatSoon(ENetPeer& peer) {
  const uint32_t longest = std::max<uint32_t>(500, 2 * peer.roundTripTime);
  const ENetList& sent = peer.sentReliableCommands;
  for (auto* at = sent.sentinel.next; at != &sent.sentinel; at = at->next) {
    auto& command = *reinterpret_cast<ENetOutgoingCommand*>(at);
    if (command.roundTripTimeout <= longest) continue;
    command.roundTripTimeout = longest;
    const uint32_t due = command.sentTime + longest;
    if (int32_t(due - peer.nextTimeout) < 0) peer.nextTimeout = due;
  }
}

// ENet keeps packets that come before their turn, and searches them all for each that follows.
bool ENetPacketHost::HasTooMuchOutOfTurn(const ENetPeer& peer) {
  size_t waiting = 0;
  for (const ENetChannel& channel : std::span(peer.channels, peer.channelCount))
    for (const ENetList* list :
         {&channel.incomingReliableCommands, &channel.incomingUnreliableCommands})
      for (auto* at = list->sentinel.next; at != &list->sentinel; at = at->next)
        if (++waiting > mostOutOfTurn) return true;
  return false;
}

void ENetPacketHost::Adopt(ENetPeer* peer, ConnectionId id) {
  peer->data = &*peers.insert_or_assign(id, Peer{peer}).first;
  enet_peer_timeout(peer, ENET_PEER_TIMEOUT_LIMIT, timeOut, timeOut);
  enet_peer_ping_interval(peer, pingInterval);
}

ConnectionId ENetPacketHost::Connect(const std::string& name, uint16_t port) {
  ConnectionId id = NewConnectionId();
  std::promise<ENetAddress> found;
  lookups.push_back({id, found.get_future()});
  ENetAddress address{0, port};
  if (enet_address_set_host_ip(&address, name.c_str()) == 0) {
    found.set_value(address);
  } else {
    std::thread([name, port, found = std::move(found)]() mutable {
      found.set_value(FindAddress(name, port));
    }).detach();
  }
  return id;
}

void ENetPacketHost::ConnectFound(Listener& listener) {
  for (size_t i = 0; i < lookups.size();) {
    if (lookups[i].address.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
      ++i;
      continue;
    }
    ENetAddress address = lookups[i].address.get();
    ConnectionId id = lookups[i].peer;
    lookups.erase(lookups.begin() + i);
    if (!host) Create(nullptr);
    ENetPeer* peer = host && address.host != ENET_HOST_ANY
                         ? enet_host_connect(host, &address, channels, 0)
                         : nullptr;
    if (peer)
      Adopt(peer, id);
    else
      listener.OnPeerLost(id, false);
  }
}

void ENetPacketHost::Service(Listener& listener) {
  if (!lookups.empty()) ConnectFound(listener);
  if (!host) return;
  KeepTime();
  ENetEvent event;
  for (int round = 0; round < mostRounds; ++round) {
    const int result = enet_host_service(host, &event, 0);
    if (result == 0) break;
    if (result < 0) continue;  // a packet too long, or a peer that nothing can be sent to
    do Handle(event, listener);
    while (enet_host_check_events(host, &event) > 0);
  }
  DropLost(listener);
}

// ENet looks after a peer that has gone silent less and less often, and would notice the end of its
// time only long after.
void ENetPacketHost::DropLost(Listener& listener) {
  const auto passedSince = [now = host->serviceTime](uint32_t time) { return now - time; };
  if (passedSince(lastLook) < pingInterval) return;
  lastLook = host->serviceTime;
  std::vector<Entry> lost;
  for (const Entry& entry : peers) {
    const uint32_t silentSince = entry.second.peer->earliestTimeout;
    if (silentSince && passedSince(silentSince) >= timeOut) lost.push_back(entry);
  }
  for (auto& [id, entry] : lost) {
    peers.erase(id);
    entry.peer->data = nullptr;
    enet_peer_disconnect_now(entry.peer, 0);
    listener.OnPeerLost(id, false);
  }
}

void ENetPacketHost::Handle(const ENetEvent& event, Listener& listener) {
  ConnectionId id = event.peer->data ? EntryOf(*event.peer)->first : 0;
  switch (event.type) {
    case ENET_EVENT_TYPE_CONNECT: {
      if (!id) Adopt(event.peer, id = NewConnectionId());
      // Without this, packets are held back or thrown away when the other side answers unevenly,
      // which every program with frames does.
      enet_peer_throttle_configure(event.peer, ENET_PEER_PACKET_THROTTLE_INTERVAL,
                                   ENET_PEER_PACKET_THROTTLE_SCALE, 0);
      listener.OnPeerOpen(id, TextOf(event.peer->address));
      break;
    }
    case ENET_EVENT_TYPE_RECEIVE:
      if (id && event.channelID < channels)
        listener.OnPacket(id, Channel(event.channelID),
                          {event.packet->data, event.packet->dataLength});
      enet_packet_destroy(event.packet);
      break;
    case ENET_EVENT_TYPE_DISCONNECT:
      event.peer->data = nullptr;
      if (peers.erase(id)) listener.OnPeerLost(id, event.data == tooSlow);
      break;
    case ENET_EVENT_TYPE_NONE:
      break;
  }
}

void ENetPacketHost::Send(ConnectionId id, Channel channel, Packet data) {
  auto found = peers.find(id);
  if (found == peers.end()) return;
  // ENet repeats what isn't confirmed within the round trip and four times its variance. A steady
  // line has next to none, and its first hesitation would fill it with repetitions.
  ENetPeer& peer = *found->second.peer;
  peer.roundTripTimeVariance = std::max(peer.roundTripTimeVariance, peer.roundTripTime / 4);
  ENetPacket* packet =
      enet_packet_create(data.data(), data.size(),
                         channel == Channel::Reliable ? ENET_PACKET_FLAG_RELIABLE
                                                      : ENET_PACKET_FLAG_UNRELIABLE_FRAGMENT);
  if (enet_peer_send(&peer, enet_uint8(channel), packet) != 0) enet_packet_destroy(packet);
}

// ENet walks through all that it holds of a peer again and again.
bool ENetPacketHost::HasRoom(ConnectionId id) const {
  const auto found = peers.find(id);
  if (found == peers.end()) return true;
  ENetPeer* peer = found->second.peer;
  return enet_list_size(&peer->outgoingCommands) + enet_list_size(&peer->sentReliableCommands) <
         mostOnTheWay;
}

void ENetPacketHost::Welcome(ConnectionId id) {
  if (auto found = peers.find(id); found != peers.end()) found->second.isWelcome = true;
}

void ENetPacketHost::Disconnect(ConnectionId id) {
  std::erase_if(lookups, [&](const Lookup& lookup) { return lookup.peer == id; });
  auto found = peers.find(id);
  if (found == peers.end()) return;
  ENetPeer* peer = found->second.peer;
  peers.erase(found);
  peer->data = nullptr;
  if (peer->state == ENET_PEER_STATE_CONNECTED)
    enet_peer_disconnect_later(peer, 0);
  else
    enet_peer_reset(peer);
}

void ENetPacketHost::Drop(ConnectionId id) {
  const auto found = peers.find(id);
  if (found == peers.end()) return;
  found->second.peer->data = nullptr;
  enet_peer_disconnect(found->second.peer, tooSlow);
  peers.erase(found);
}

bool ENetPacketHost::HasPeers() const {
  return host && std::any_of(host->peers, host->peers + host->peerCount, [](const ENetPeer& peer) {
           return peer.state != ENET_PEER_STATE_DISCONNECTED;
         });
}

double ENetPacketHost::RoundTripTime(ConnectionId id) const {
  auto found = peers.find(id);
  return found == peers.end() ? 0 : found->second.peer->roundTripTime / 1000.0;
}

std::unique_ptr<ServerTransport> MakeServerTransport(const std::string& keyFile,
                                                     int maxConnections) {
  return std::make_unique<SecureServerTransport>(SecureServerTransport::Parts{
      .makeHost = [=] { return std::make_unique<ENetPacketHost>(maxConnections + placesToOpen); },
      .loadKey = [=] { return ServerKey::Load(keyFile); },
      .maxConnections = maxConnections,
      .hasThread = true});
}

std::unique_ptr<ClientTransport> MakeClientTransport(KnownServers servers) {
  return std::make_unique<SecureClientTransport>(std::make_unique<ENetPacketHost>(4),
                                                 std::move(servers));
}
