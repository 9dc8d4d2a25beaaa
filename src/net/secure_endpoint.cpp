/*
 * Drives a SecureChannel for each connection over a PacketHost and reports to the program through
 * events. Send moves the program's messages into the channels; Receive lets the host call
 * OnPeerOpen, OnPacket and OnPeerLost, then sends what waits and enforces the limits. `arrived` is
 * set only during Receive, so whatever adds events, such as Forget, must run inside it. `sending`
 * lists peers with packets that may not have found room, `leaving` holds closed connections until
 * their last packets are out.
 */
#include "net/secure_endpoint.h"

#include <algorithm>

#include "engine/digest.h"
#include "engine/log.h"

namespace {
constexpr double timeLimit = 10;         // seconds
constexpr size_t mostInRound = 4 << 20;  // bytes that one client's messages take in the queue
// What a client may leave waiting, and for how many seconds nothing of it may leave. Whoever goes
// is waited for as long.
constexpr size_t mostBacklog = 1 << 20;
constexpr double patience = 15;
constexpr const char* tooSlow = "Your connection is too slow. Log in again.";

// The other side did nothing wrong, yet the connection is not wanted.
struct Refusal : std::runtime_error {
  using runtime_error::runtime_error;
};
}  // namespace

SecureEndpoint::SecureEndpoint(std::unique_ptr<PacketHost> host, const ServerKey& key,
                               int maxConnections)
    : host(std::move(host)), key(&key), maxConnections(maxConnections) {}

SecureEndpoint::SecureEndpoint(std::unique_ptr<PacketHost> host, KnownServers servers)
    : host(std::move(host)), servers(std::move(servers)) {}

ConnectionId SecureEndpoint::Connect(const std::string& address, uint16_t port) {
  ConnectionId peer = host->Connect(address, port);
  // CheckServerKey looks up the server's key under this name.
  connections[peer].name = Concat(address, ':', port);
  // Every deadline is equally far ahead, so the queue is sorted by time and Receive needs to look
  // only at its front.
  deadlines.push_back({host->Now() + timeLimit, peer});
  return peer;
}

void SecureEndpoint::Send(EventQueue& events) {
  while (auto* event = events.Next()) {
    auto found = connections.find(event->connection);
    // The connection may have ended before the program's event got here.
    if (found == connections.end()) continue;
    auto& connection = found->second;
    if (event->kind == EventQueue::Kind::Close) {
      Close(event->connection, events.Text(*event));
      continue;
    }
    connection.channel.Send(event->channel, events.Message(*event));
    // Already listed: a second entry is avoided, and further messages don't extend the patience.
    if (std::exchange(connection.hasToSend, true)) continue;
    connection.patienceEnd = host->Now() + patience;
    sending.push_back(event->connection);
  }
  SendWaiting();
}

void SecureEndpoint::SendWaiting() {
  std::erase_if(sending, [this](ConnectionId peer) {
    const auto found = connections.find(peer);
    if (found == connections.end()) return true;
    Connection& connection = found->second;
    // Room shows that the peer is taking packets, so its 15 seconds start again.
    if (host->HasRoom(peer)) connection.patienceEnd = host->Now() + patience;
    connection.hasToSend = !SendPackets(peer, connection.channel);
    return !connection.hasToSend;
  });
  for (auto at = leaving.begin(); at != leaving.end();) {
    auto& [peer, connection] = *at;
    // Close set this patienceEnd and nothing renews it: after 15 seconds the peer goes, even with
    // packets left.
    const bool isOver =
        SendPackets(peer, connection.channel) || host->Now() >= connection.patienceEnd;
    if (isOver) host->Disconnect(peer);
    at = isOver ? leaving.erase(at) : std::next(at);
  }
}

void SecureEndpoint::Receive(EventQueue& events) {
  arrived = &events;
  host->Service(*this);
  SendWaiting();
  // Must follow SendWaiting, which takes forgotten peers off `sending`; DropSlow looks up each
  // entry with at(), which throws for a missing one.
  if (IsServer()) DropSlow();
  while (!deadlines.empty() && deadlines.front().time <= host->Now()) {
    ConnectionId peer = deadlines.front().connection;
    deadlines.pop_front();
    auto found = connections.find(peer);
    // A connection that isn't open by now has failed. One that is neither here nor leaving was
    // closed by the other side, which had this long to disconnect by itself.
    if (found != connections.end()) {
      if (!found->second.isOpen) Drop(peer, "");
    } else if (!leaving.contains(peer)) {
      host->Disconnect(peer);
    }
  }
  arrived = nullptr;
}

void SecureEndpoint::OnPeerOpen(ConnectionId peer, const std::string& address) {
  if (IsServer()) {
    connections.try_emplace(peer, Connection{SecureChannel(*key), address});
    deadlines.push_back({host->Now() + timeLimit, peer});
  } else if (auto found = connections.find(peer); found != connections.end()) {
    // The hello has been waiting in the channel since it was made.
    SendPackets(peer, found->second.channel);
  }
}

void SecureEndpoint::OnPacket(ConnectionId peer, Channel channel, PacketHost::Packet packet) {
  auto found = connections.find(peer);
  if (found == connections.end()) return;
  auto& connection = found->second;
  try {
    // The first packet of a new round starts the count from 0.
    if (std::exchange(connection.round, round) != round) connection.keptInRound = 0;
    connection.channel.Receive(channel, packet);
    // Comes before the messages are taken out, so the program gets the Open event ahead of them.
    if (connection.channel.IsOpen() && !connection.isOpen) Open(peer, connection);
    SendPackets(peer, connection.channel);
    while (auto message = connection.channel.NextMessage(channel)) {
      // The event itself counts as well, otherwise a flood of empty messages would appear to cost
      // nothing.
      connection.keptInRound += sizeof(EventQueue::Event) + message->size();
      if (IsServer() && connection.keptInRound > mostInRound) throw WireError("sends too much");
      arrived->AddMessage({&peer, 1}, channel, *message);
    }
    if (auto& reason = connection.channel.CloseReason()) {
      // The other side disconnects. When both do, one of them may wait in vain for an answer.
      deadlines.push_back({host->Now() + timeLimit, peer});
      Forget(peer, IsServer() ? "The client has left" : std::string(*reason));
    }
  } catch (const Refusal& refusal) {
    // On a server the channel can already carry the reason to the client. A client tells its own
    // program instead.
    if (IsServer())
      Close(peer, refusal.what());
    else
      Drop(peer, refusal.what());
  } catch (const WireError& error) {
    // Unreliable packets may well come twice or too early.
    if (channel == Channel::Unreliable) return;
    if (IsServer() && complaint.IsDue())
      LogWarning("Dropped the connection from ", connection.name, ": ", error.what());
    Drop(peer, IsServer() ? error.what() : "The server's answer makes no sense");
  }
}

void SecureEndpoint::OnPeerLost(ConnectionId peer, bool isTooSlow) {
  // Connections in `leaving` aren't found here, so losing them reports nothing.
  if (connections.contains(peer)) Forget(peer, isTooSlow ? tooSlow : "");
}

void SecureEndpoint::Open(ConnectionId peer, Connection& connection) {
  if (IsServer()) {
    auto isOpen = [](const auto& entry) { return entry.second.isOpen; };
    // The new connection isn't marked open yet and doesn't count itself: with a limit of 100, the
    // 101st is refused.
    if (size_t(std::ranges::count_if(connections, isOpen)) >= maxConnections)
      throw Refusal("The server is full");
  } else {
    CheckServerKey(connection);
  }
  connection.isOpen = true;
  host->Welcome(peer);
  arrived->Add(EventQueue::Kind::Open, peer, connection.name);
}

void SecureEndpoint::CheckServerKey(const Connection& connection) {
  std::string shown = ToHex(connection.channel.PublicKey());
  std::string expected = servers.get ? servers.get(connection.name) : "";
  // With no key known for this name, the one shown is accepted and stored if there is a way to;
  // later connections are compared with it.
  if (expected.empty()) {
    if (servers.set) servers.set(connection.name, shown);
  } else if (!EqualsIgnoreCase(expected, shown)) {
    throw Refusal(
        "The server's key has changed. Somebody may be posing as this server: ask its operator.");
  }
}

// Whether there was room for everything.
bool SecureEndpoint::SendPackets(ConnectionId peer, SecureChannel& channel) {
  bool hasRoom;
  while ((hasRoom = host->HasRoom(peer))) {
    const auto packet = channel.NextPacket(Channel::Reliable);
    if (!packet) break;
    host->Send(peer, Channel::Reliable, *packet);
  }
  // Unreliable ones leave at once, past all that waits.
  while (const auto packet = channel.NextPacket(Channel::Unreliable))
    host->Send(peer, Channel::Unreliable, *packet);
  // Also false if the last packet used up the room; the next call then finds out that nothing is
  // left.
  return hasRoom;
}

void SecureEndpoint::DropSlow() {
  for (ConnectionId peer : sending) {
    const Connection& connection = connections.at(peer);
    if (connection.channel.Backlog() <= mostBacklog && host->Now() < connection.patienceEnd)
      continue;
    if (complaint.IsDue())
      LogWarning("Dropped the connection with ", connection.name,
                 ": it doesn't take what it is sent");
    // Destroys what `connection` refers to, so the warning comes first. The entry in `sending`
    // stays until the next SendWaiting, as the loop is still running over it.
    Forget(peer, tooSlow);
    host->Drop(peer);
  }
}

void SecureEndpoint::Close(ConnectionId peer, const std::string& reasonForPeer) {
  auto found = connections.find(peer);
  found->second.channel.SendClose(reasonForPeer);
  found->second.patienceEnd = host->Now() + patience;
  // Outside `connections`, packets from this peer are ignored while the channel lives on to
  // deliver the reason. No event is added, so this can also run during Send.
  leaving.insert(connections.extract(found));
}

void SecureEndpoint::Drop(ConnectionId peer, const std::string& reasonForProgram) {
  Forget(peer, reasonForProgram);
  host->Disconnect(peer);
}

void SecureEndpoint::Forget(ConnectionId peer, const std::string& reasonForProgram) {
  auto found = connections.find(peer);
  // A server's program hears only of the end of connections that were reported open; a client's
  // also learns that an attempt has failed. The peer must still be in `connections`.
  if (found->second.isOpen || !IsServer())
    arrived->Add(EventQueue::Kind::Close, peer, reasonForProgram);
  connections.erase(found);
}
