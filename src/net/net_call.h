#pragma once
#include <functional>
#include <tuple>

#include "net/connection.h"
#include "net/guard.h"
#include "net/net_component.h"
#include "net/transport.h"

// A member function of a NetComponent that the other side can call. Addressed by object, component
// and place among the component's calls. The function behind it takes the arguments as they are
// sent; that of a command may take the sender's Connection& before them.
class NetCall {
 public:
  // Whose command counts. Before the game takes a player's orders (NetServer::takesOrders), only
  // one that says OwnerAnyTime.
  enum Access { OwnerOnly, OwnerAnyTime, AnyClient };
  NetCall(const NetCall&) = delete;

 protected:
  enum class Direction : uint8_t { ToServer, ToClient };
  NetCall(NetComponent& owner, Direction direction, Access access, Channel channel);
  ~NetCall() = default;

  // Writes the address; none when the call cannot go out. The arguments follow.
  Writer* Begin() const;
  void SendToServer(const Writer& call) const;
  void SendToObservers(const Writer& call) const;
  void SendTo(Connection& receiver, const Writer& call) const;
  Connection* OwnerConnection() const;

  NetComponent& owner;

 private:
  friend class NetClient;
  friend class NetServer;
  virtual void Run(Reader& arguments, Connection* sender) = 0;

  const Direction direction;
  const Access access;
  const Channel channel;
  const uint8_t place;
};

template <class... Args>
class NetCallOf : public NetCall {
 protected:
  template <class C, class... Params>
  requires(sizeof...(Params) == sizeof...(Args))
      NetCallOf(NetComponent* owner, void (C::*body)(Params...), Direction direction, Access access,
                Channel channel)
      : NetCall(*owner, direction, access, channel),
        body([body](NetComponent& self, Connection*, Args&... args) {
          (static_cast<C&>(self).*body)(std::move(args)...);
        }) {}
  template <class C, class... Params>
  requires(sizeof...(Params) == sizeof...(Args))
      NetCallOf(NetComponent* owner, void (C::*body)(Connection&, Params...), Direction direction,
                Access access, Channel channel)
      : NetCall(*owner, direction, access, channel),
        body([body](NetComponent& self, Connection* sender, Args&... args) {
          (static_cast<C&>(self).*body)(*sender, std::move(args)...);
        }) {}

  template <class Send>
  void Encode(const Args&... args, Send&& send) const {
    if (Writer* call = Begin()) {
      (call->Write(args), ...);
      send(*call);
    }
  }
  void To(Connection& receiver, const Args&... args) const {
    Encode(args..., [&](const Writer& call) { SendTo(receiver, call); });
  }

 private:
  void Run(Reader& arguments, Connection* sender) override {
    std::tuple<Args...> values;
    std::apply([&](auto&... value) { (arguments.Read(value), ...); }, values);
    Guard(&owner, "call",
          [&] { std::apply([&](auto&... value) { body(owner, sender, value...); }, values); });
  }

  std::function<void(NetComponent&, Connection*, Args&...)> body;
};

// Command<int> CmdRepair{this, &PlayerHealth::ServerRepair};
// Called on a client, runs on the server; by default for the object's owner alone.
template <class... Args>
class Command final : public NetCallOf<Args...> {
 public:
  template <class F>
  Command(NetComponent* owner, F body, NetCall::Access access = NetCall::OwnerOnly,
          Channel channel = Channel::Reliable)
      : NetCallOf<Args...>(owner, body, NetCall::Direction::ToServer, access, channel) {}
  template <class F>
  Command(NetComponent* owner, F body, Channel channel)
      : Command(owner, body, NetCall::OwnerOnly, channel) {}

  void operator()(const Args&... args) const {
    this->Encode(args..., [&](const Writer& call) { this->SendToServer(call); });
  }
};

// ToObservers<int, std::string> RpcSunk{this, &PlayerHealth::ShowSunk};
// Called on the server, runs on every client that observes the object, the owner's included.
// To(connection, ...) reaches one of them.
template <class... Args>
class ToObservers final : public NetCallOf<Args...> {
 public:
  template <class F>
  ToObservers(NetComponent* owner, F body, Channel channel = Channel::Reliable)
      : NetCallOf<Args...>(owner, body, NetCall::Direction::ToClient, NetCall::OwnerOnly, channel) {
  }

  void operator()(const Args&... args) const {
    this->Encode(args..., [&](const Writer& call) { this->SendToObservers(call); });
  }
  using NetCallOf<Args...>::To;
};

// ToClient<float> TargetCooldown{this, &PlayerHealth::SetCooldown};
// Called on the server, runs on the owner's client: TargetCooldown(1.5f). To(connection, 1.5f)
// reaches another client, if it knows the object.
template <class... Args>
class ToClient final : public NetCallOf<Args...> {
 public:
  template <class F>
  ToClient(NetComponent* owner, F body, Channel channel = Channel::Reliable)
      : NetCallOf<Args...>(owner, body, NetCall::Direction::ToClient, NetCall::OwnerOnly, channel) {
  }

  void operator()(const Args&... args) const {
    if (Connection* receiver = this->OwnerConnection()) To(*receiver, args...);
  }
  using NetCallOf<Args...>::To;
};
