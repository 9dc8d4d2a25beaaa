#pragma once
#include <functional>
#include <memory>
#include <string>

#include "engine/cooldown.h"
#include "engine/signal.h"
#include "net/guard.h"
#include "net/message_handlers.h"
#include "net/net_identity.h"
#include "net/network_clock.h"
#include "net/transport.h"

class World;

// The client side of a world's network: the connection to a server, and the copies of the objects
// that it shows. These exist only while connected.
class NetClient {
 public:
  NetClient();
  ~NetClient();
  static NetClient& Current();  // of the current world

  KnownServers knownServers;                                        // kept in the user's settings
  std::function<std::unique_ptr<ClientTransport>()> makeTransport;  // tests bring their own

  // The attempt may take ten seconds; `connected` or `disconnected` tells how it ended.
  void Connect(const std::string& host, uint16_t port);
  void Disconnect();  // what was sent before still arrives
  Signal<> connected;
  Signal<const std::string&> disconnected;  // the reason for the player, if there is one

  bool IsActive() const;  // connecting or connected
  bool IsConnected() const;
  bool IsReady() const { return isReady; }  // has been given a player object
  NetIdentity* LocalPlayer() const { return localPlayer.Get(); }
  double RoundTripTime() const;    // seconds
  uint64_t BytesReceived() const;  // in packets, over all connections
  // Since the last packet; 0 while not connected. There are some each second.
  double SecondsOfSilence() const;

  // client.Handle<LoginResponseMessage>([](LoginResponseMessage& message) { ... });
  // Replaces the type's handler; works while disconnected and outlives connections. Pass the
  // component whose data it uses, and it ends with that; no other may take its place meanwhile.
  template <class M, class F>
  void Handle(F action) {
    SetHandler<M>(nullptr, std::move(action));
  }
  template <class M, class F>
  void Handle(Component& owner, F action) {
    SetHandler<M>(&owner, std::move(action));
  }

  // Does nothing while not connected.
  template <class M>
  void Send(const M& message, Channel channel = Channel::Reliable) {
    if (IsConnected()) SendBytes(EncodeMessage(scratch, message), channel);
  }
  void AskForPlayer();  // the server's NetworkManager decides

  NetObjects objects;
  NetworkClock clock;

 private:
  friend class NetCall;
  friend class NetIdentity;

  template <class M, class F>
  void SetHandler(Component* owner, F action) {
    handlers.Set(
        MessageType<M>::id,
        [action = std::move(action)](Connection*, Reader& in) mutable {
          M message{};
          in.Read(message);
          Guard(nullptr, "message handler", [&] { action(message); });
        },
        false, owner);
  }

  void SendBytes(std::span<const uint8_t> bytes, Channel channel);
  void Receive();
  void OnMessage(std::span<const uint8_t> bytes);
  void OnClose(const std::string& reason);
  void RunSpawn(Reader& in);
  void ApplyState(NetIdentity& identity, Reader& in);
  void RunChanges(Reader& in);
  void RunCall(Reader& in);
  void Adopt(NetIdentity& identity);  // a new object learns which one it is
  void Remove(NetIdentity& identity);

  World& world;
  std::unique_ptr<ClientTransport> transport;
  bool isReady = false;
  Ref<NetIdentity> localPlayer;
  uint32_t arrivingNetId = 0;  // while an object is created for a spawn
  bool isOwnArriving = false;
  MessageHandlers handlers;
  double nextTimeQuestion = 0, lastHeard = 0;
  uint64_t bytesHeard = 0;
  Cooldown complaint;
  std::vector<std::pair<NetComponent*, Reader>> arrivingStates;
  Writer scratch;
};
