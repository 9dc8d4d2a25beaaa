#pragma once
#include "net/transport.h"

// Carries packets between this end and its peers: over the network or within the process. Peers are
// connections of which it knows nothing but the way.
class PacketHost {
 public:
  using Packet = std::span<const uint8_t>;

  class Listener {
   public:
    virtual void OnPeerOpen(ConnectionId peer, const std::string& address) = 0;
    virtual void OnPacket(ConnectionId peer, Channel channel, Packet packet) = 0;
    // Not after Disconnect or Drop. `isTooSlow`: the other side has dropped this one.
    virtual void OnPeerLost(ConnectionId peer, bool isTooSlow) = 0;

   protected:
    ~Listener() = default;
  };

  virtual ~PacketHost() = default;

  virtual void Listen(const std::string& address,
                      uint16_t port) = 0;  // throws, see ServerTransport
  virtual uint16_t Port() const = 0;
  // OnPeerOpen or OnPeerLost tells how it went.
  virtual ConnectionId Connect(const std::string& host, uint16_t port) = 0;
  // Tells the listener, which may send and disconnect, what has come, and sends what waits.
  virtual void Service(Listener& listener) = 0;
  virtual void Flush() = 0;  // only sends
  virtual void Send(ConnectionId peer, Channel channel, Packet packet) = 0;
  // Whether more may follow: the peer has taken most of what was sent, or has gone.
  virtual bool HasRoom(ConnectionId peer) const = 0;
  // An address may have only a few peers that have not been welcomed yet.
  virtual void Welcome(ConnectionId peer) = 0;
  virtual void Disconnect(ConnectionId peer) = 0;  // once everything sent has arrived
  virtual void Drop(ConnectionId peer) = 0;        // at once, for being too slow
  virtual bool HasPeers() const = 0;               // those that are leaving included

  virtual double RoundTripTime(ConnectionId peer) const = 0;
  virtual uint64_t BytesReceived() const = 0;
  virtual double Now() const = 0;

 protected:
  static constexpr size_t mostOnTheWay = 64;  // packets that a peer has not taken yet

  static ConnectionId NewConnectionId();
};
