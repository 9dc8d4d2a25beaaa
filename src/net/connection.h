#pragma once
#include <string>

#include "engine/cooldown.h"
#include "engine/ref.h"
#include "net/message.h"
#include "net/transport.h"

class NetIdentity;
class NetServer;

// A client as the server sees it. A Ref to it reads as none once it has ended.
class Connection : public Referable {
 public:
  Connection(NetServer& server, ConnectionId id, std::string address, double now)
      : id(id), address(std::move(address)), openedAt(now), server(server), chargedUntil(now) {}

  const ConnectionId id;
  const std::string address;
  const double openedAt;  // on the server's clock
  Cooldowns cooldowns;    // of what its player may not do too often

  bool IsOpen() const { return isOpen; }
  bool IsReady() const { return isReady; }  // since it got a player object; it now receives objects
  NetIdentity* Player() const { return player.Get(); }
  double RoundTripTime() const { return roundTripTime; }  // seconds, as the client measures it

  // Does nothing once the connection has closed.
  template <class M>
  void Send(const M& message, Channel channel = Channel::Reliable) {
    if (isOpen) SendBytes(EncodeMessage(Scratch(), message), channel);
  }
  // What was sent before still arrives.
  void Close(const std::string& reason = "");

 private:
  friend class NetServer;
  friend class ObserverSet;
  Writer& Scratch();
  void SendBytes(std::span<const uint8_t> bytes, Channel channel);

  NetServer& server;
  Ref<NetIdentity> player;
  bool isOpen = true, isReady = false;
  double roundTripTime = 0;
  double chargedUntil;    // when an honest client could have sent all that came
  size_t placeInSet = 0;  // of the observer set that was filled last
};
