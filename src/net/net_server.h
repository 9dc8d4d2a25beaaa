#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "engine/signal.h"
#include "net/connection.h"
#include "net/guard.h"
#include "net/interest.h"
#include "net/message_handlers.h"
#include "net/net_identity.h"

class NetworkManager;
class Object;
class World;

// Whose message counts: that of a player whose orders the game takes (NetServer::takesOrders), or
// that of every client, without a player too.
enum class MessageAccess { Players, Anyone };

// The server side of a world's network: its connections, the objects that clients know, and what
// they are told. Everything sent in a frame leaves at its end, in the order in which it was issued;
// changed fields follow behind, `sendRate` times a second.
class NetServer {
 public:
  NetServer();
  ~NetServer();
  static NetServer& Current();  // of the current world

  int sendRate = 20;
  int maxConnections = 500;
  // Of each client. A player's game sends a few dozen; whoever goes far beyond this is closed.
  double messagesPerSecond = 1000;
  std::string keyFile = "server.key";  // by which clients recognise the server
  std::function<std::unique_ptr<ServerTransport>()> makeTransport;  // tests bring their own

  // Throws a std::runtime_error with one clear line when it cannot be reached there.
  void Start(const std::string& address, uint16_t port);  // port 0 takes any free one
  void Stop(const std::string& reason = "");
  bool IsActive() const { return isActive; }
  uint16_t Port() const;

  // Connections may open and close during a visit.
  void ForEachConnection(auto&& visit) const {
    for (auto at = connections.begin(); at != connections.end();) {
      const ConnectionId id = at->first;
      visit(*at->second);
      at = connections.upper_bound(id);
    }
  }
  Connection* FindConnection(ConnectionId id) const;
  size_t ConnectionCount() const { return connections.size(); }
  Signal<Connection&> connectionClosed;  // its player object has been destroyed or detached

  // Whether the game takes commands and messages from the client with this player object yet. What
  // must be heard earlier, or refused with an answer, says so where it is declared.
  std::function<bool(const NetIdentity& player)> takesOrders;  // none: always

  //   server.Handle<LoginMessage>([](Connection& from, LoginMessage& message) { ... });
  // Replaces the type's handler. Pass the component whose data it uses, and it ends with that; no
  // other may take its place meanwhile.
  template <class M, class F>
  void Handle(F action, MessageAccess access = MessageAccess::Players) {
    SetHandler<M>(nullptr, std::move(action), access);
  }
  template <class M, class F>
  void Handle(Component& owner, F action, MessageAccess access = MessageAccess::Players) {
    SetHandler<M>(&owner, std::move(action), access);
  }

  template <class M>
  void SendToAll(const M& message) {
    SendToAllBytes(EncodeMessage(scratch, message));
  }
  template <class M>
  void SendTo(const std::vector<Connection*>& receivers, const M& message) {
    SendTo(receivers, nullptr, EncodeMessage(scratch, message));
  }
  template <class M>
  void SendToObservers(const NetIdentity& identity, const M& message) {
    SendTo(identity.Observers(), nullptr, EncodeMessage(scratch, message));
  }

  NetObjects objects;

  // Makes an object known to the clients that may observe it. It comes from a template that has a
  // NetIdentity. World::Destroy ends it everywhere.
  void Spawn(Object& object);
  // Gives a connection its player object, which spawns unless it has; from then on the connection
  // receives objects.
  void AddPlayer(Connection& connection, Object& object);
  // The object stays in the world without an owner and outlives the connection.
  void DetachPlayer(Connection& connection);

  // One manager decides who observes what; none brings back the default one.
  void SetInterest(InterestManager* manager);
  InterestManager& Interest();
  // Asks the interest manager anew: joiners get the object, leavers lose it.
  void RebuildObservers(NetIdentity& identity);
  // Sends the whole state again to a client that may have lost its picture of the object.
  void RepeatState(NetIdentity& identity, Connection& observer);

 private:
  friend class Connection;
  friend class NetCall;
  friend class NetComponent;
  friend class NetIdentity;
  friend class NetworkManager;

  template <class M, class F>
  void SetHandler(Component* owner, F action, MessageAccess access) {
    handlers.Set(
        MessageType<M>::id,
        [action = std::move(action)](Connection* from, Reader& in) mutable {
          M message{};
          in.Read(message);
          Guard(nullptr, "message handler", [&] { action(*from, message); });
        },
        access == MessageAccess::Players, owner);
  }

  void Tell(const char* step, const std::function<void(NetworkManager&)>& action);
  void OnOpen(ConnectionId id, const std::string& address);
  void OnMessage(ConnectionId id, std::span<const uint8_t> bytes);
  void Charge(Connection& sender, double messages);
  void EndConnection(ConnectionId id);
  bool TakesOrdersOf(const Connection& client) const;
  void RunCommand(Connection& from, Reader& in);
  void Remove(NetIdentity& identity);  // its object ends, or the server stops

  void Send();
  void SendChanges(NetIdentity& identity, double now);
  void SendSpawn(NetIdentity& identity, const std::vector<Connection*>& receivers);
  void SendRemoval(const NetIdentity& identity, const std::vector<Connection*>& receivers);
  void SendTo(const std::vector<Connection*>& receivers, const Connection* except,
              std::span<const uint8_t> bytes, Channel channel = Channel::Reliable);
  void SendToAllBytes(std::span<const uint8_t> bytes);

  World& world;
  std::unique_ptr<ServerTransport> transport;
  bool isActive = false;
  std::map<ConnectionId, std::unique_ptr<Connection>> connections;
  std::vector<std::unique_ptr<Connection>> closed;  // until the end of the frame
  MessageHandlers handlers;
  Ref<NetworkManager> manager;
  Ref<InterestManager> interest;
  uint32_t lastNetId = 0;
  double nextSend = 0;
  Cooldown complaint;
  std::vector<NetIdentity*> changedObjects, sending;
  std::vector<ConnectionId> receiverIds;
  Writer scratch, ownerPart;
  Writer state, payload;  // of an object; its components may send messages while they write
  // Memory that observer rebuilds use again.
  ObserverSet spareSet;
  std::vector<Connection*> spareJoiners, spareLeavers;
};
