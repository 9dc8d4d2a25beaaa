#include "net/secure_endpoint.h"

#include <algorithm>

#include "engine/digest.h"
#include "engine/log.h"

namespace {
constexpr double timeLimit = 10;         // seconds
constexpr size_t mostInRound = 4 << 20;  // bytes that one client's messages take in the queue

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
  connections[peer].name = Concat(address, ':', port);
  deadlines.push_back({host->Now() + timeLimit, peer});
  return peer;
}

void SecureEndpoint::Send(EventQueue& events) {
  while (auto* event = events.Next()) {
    auto found = connections.find(event->connection);
    if (found == connections.end()) continue;
    auto& connection = found->second;
    if (event->kind == EventQueue::Kind::Close) {
      Close(event->connection, events.Text(*event));
      continue;
    }
    connection.channel.Send(event->channel, events.Message(*event));
    if (!std::exchange(connection.hasToSend, true)) sending.push_back(event->connection);
  }
  for (ConnectionId peer : sending)
    if (auto found = connections.find(peer); found != connections.end())
      SendPackets(peer, found->second);
  sending.clear();
}

void SecureEndpoint::Receive(EventQueue& events) {
  arrived = &events;
  host->Service(*this);
  while (!deadlines.empty() && deadlines.front().time <= host->Now()) {
    ConnectionId peer = deadlines.front().connection;
    deadlines.pop_front();
    auto found = connections.find(peer);
    if (found == connections.end())
      host->Disconnect(peer);
    else if (!found->second.isOpen)
      Drop(peer, "");
  }
  arrived = nullptr;
}

void SecureEndpoint::OnPeerOpen(ConnectionId peer, const std::string& address) {
  if (IsServer()) {
    connections.try_emplace(peer, Connection{SecureChannel(*key), address});
    deadlines.push_back({host->Now() + timeLimit, peer});
  } else if (auto found = connections.find(peer); found != connections.end()) {
    SendPackets(peer, found->second);
  }
}

void SecureEndpoint::OnPacket(ConnectionId peer, Channel channel, PacketHost::Packet packet) {
  auto found = connections.find(peer);
  if (found == connections.end()) return;
  auto& connection = found->second;
  try {
    if (std::exchange(connection.round, round) != round) connection.keptInRound = 0;
    connection.channel.Receive(channel, packet);
    if (connection.channel.IsOpen() && !connection.isOpen) Open(peer, connection);
    SendPackets(peer, connection);
    while (auto message = connection.channel.NextMessage(channel)) {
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

void SecureEndpoint::OnPeerLost(ConnectionId peer) {
  if (connections.contains(peer)) Forget(peer, "");
}

void SecureEndpoint::Open(ConnectionId peer, Connection& connection) {
  if (IsServer()) {
    auto isOpen = [](const auto& entry) { return entry.second.isOpen; };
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
  if (expected.empty()) {
    if (servers.set) servers.set(connection.name, shown);
  } else if (!EqualsIgnoreCase(expected, shown)) {
    throw Refusal(
        "The server's key has changed. Somebody may be posing as this server: ask its operator.");
  }
}

void SecureEndpoint::SendPackets(ConnectionId peer, Connection& connection) {
  connection.hasToSend = false;
  for (Channel channel : {Channel::Reliable, Channel::Unreliable})
    while (auto packet = connection.channel.NextPacket(channel)) host->Send(peer, channel, *packet);
}

void SecureEndpoint::Close(ConnectionId peer, const std::string& reasonForPeer) {
  auto found = connections.find(peer);
  found->second.channel.SendClose(reasonForPeer);
  SendPackets(peer, found->second);
  host->Disconnect(peer);
  connections.erase(found);
}

void SecureEndpoint::Drop(ConnectionId peer, const std::string& reasonForProgram) {
  Forget(peer, reasonForProgram);
  host->Disconnect(peer);
}

void SecureEndpoint::Forget(ConnectionId peer, const std::string& reasonForProgram) {
  auto found = connections.find(peer);
  if (found->second.isOpen || !IsServer())
    arrived->Add(EventQueue::Kind::Close, peer, reasonForProgram);
  connections.erase(found);
}
