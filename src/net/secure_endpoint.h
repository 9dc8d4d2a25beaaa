#pragma once
#include <deque>
#include <unordered_map>
#include <vector>

#include "engine/clock.h"
#include "net/event_queue.h"
#include "net/packet_host.h"
#include "net/secure_channel.h"

// The half of a transport that faces the network: the encrypted connections of a server or a
// client.
class SecureEndpoint : PacketHost::Listener {
 public:
  SecureEndpoint(std::unique_ptr<PacketHost> host, const ServerKey& key, int maxConnections);
  SecureEndpoint(std::unique_ptr<PacketHost> host, KnownServers servers);

  PacketHost& Host() const { return *host; }
  ConnectionId Connect(const std::string& address, uint16_t port);
  // Takes everything out of the queue. It leaves with the host's next Flush or Service.
  void Send(EventQueue& events);
  // Serves the network; what has come is added to the queue.
  void Receive(EventQueue& events);
  // What a client sends in a round may take a few megabytes. The server starts one whenever the
  // program has taken what came.
  void StartRound() { ++round; }

 private:
  struct Connection {
    SecureChannel channel;
    std::string name;     // the client's address, or the server as "host:port"
    bool isOpen = false;  // the program knows of it
    bool hasToSend = false;
    double patienceEnd = 0;  // while something waits to leave
    uint32_t round = 0;
    size_t keptInRound = 0;
  };
  struct Deadline {  // to have opened, or to have gone
    double time;
    ConnectionId connection;
  };

  void OnPeerOpen(ConnectionId peer, const std::string& address) override;
  void OnPacket(ConnectionId peer, Channel channel, PacketHost::Packet packet) override;
  void OnPeerLost(ConnectionId peer, bool isTooSlow) override;

  bool IsServer() const { return key; }
  void Open(ConnectionId peer, Connection& connection);
  void CheckServerKey(const Connection& connection);
  void SendWaiting();
  bool SendPackets(ConnectionId peer, SecureChannel& channel);
  void DropSlow();
  void Close(ConnectionId peer, const std::string& reasonForPeer);
  void Drop(ConnectionId peer, const std::string& reasonForProgram);
  void Forget(ConnectionId peer, const std::string& reasonForProgram);

  std::unique_ptr<PacketHost> host;
  const ServerKey* key = nullptr;  // a server's
  size_t maxConnections = 1;
  KnownServers servers;  // a client's
  std::unordered_map<ConnectionId, Connection> connections;
  std::unordered_map<ConnectionId, Connection> leaving;  // they still get what was sent
  std::deque<Deadline> deadlines;
  std::vector<ConnectionId> sending;  // to whom something waits to leave
  EventQueue* arrived = nullptr;  // during Receive
  OncePerSecond complaint;
  uint32_t round = 0;
};
