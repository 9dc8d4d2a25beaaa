/*
 * Accepts connections, runs what clients send and tells them about the objects they may see. Start
 * ties it to two steps of the frame: Receive polls the transport, whose callbacks lead to OnOpen,
 * OnMessage and EndConnection, and Send writes changed fields and flushes. An identity's observers
 * are those who hold the object: Spawn, AddPlayer and RebuildObservers add to them along with
 * SendSpawn, and SendRemoval goes to whoever must drop it. Packets are built in shared writers, so
 * one must reach the transport before the next is begun.
 */
#include "net/net_server.h"

#include <algorithm>
#include <bit>

#include "engine/log.h"
#include "engine/world.h"
#include "net/net_call.h"
#include "net/network_manager.h"
#include "net/session_messages.h"

// A line that stood still delivers at once what was said meanwhile. The transport waits for it this
// many seconds.
static constexpr double longestStandstill = 15;
// Reading fails slowly, and an honest client hardly ever sends what fails.
static constexpr double priceOfUnreadable = 5;

static const PerWorld<NetServer> server;
NetServer& NetServer::Current() { return *server; }

void Connection::Close(const std::string& reason) {
  if (std::exchange(isOpen, false)) server.transport->Close(id, reason);
}
Writer& Connection::Scratch() { return server.scratch; }
void Connection::SendBytes(std::span<const uint8_t> bytes, Channel channel) {
  server.transport->Send(id, channel, bytes);
}

NetServer::NetServer()
    : makeTransport([this] { return MakeServerTransport(keyFile, maxConnections); }),
      world(World::Current()) {
  Handle<TimeQuestion>(
      [this](Connection& from, TimeQuestion& question) {
        from.roundTripTime = question.roundTripTime;
        from.Send(TimeAnswer{question.asked, world.time}, Channel::Unreliable);
      },
      MessageAccess::Anyone);
  Handle<PlayerRequest>(
      [this](Connection& from, PlayerRequest&) {
        if (!from.Player())
          Tell("player request", [&](NetworkManager& game) { game.OnPlayerRequest(from); });
      },
      MessageAccess::Anyone);
}
NetServer::~NetServer() {
  if (transport) transport->onClose = nullptr;  // nobody is left to hear it
}

void NetServer::Start(const std::string& address, uint16_t port) {
  if (isActive) return;
  // The transport and the two frame steps outlive Stop; setting them up again would poll and send
  // twice a frame.
  if (!transport) {
    transport = makeTransport();
    transport->onOpen = [this](ConnectionId id, const std::string& from) { OnOpen(id, from); };
    transport->onMessage = [this](ConnectionId id, Channel, ServerTransport::Message message) {
      OnMessage(id, message);
    };
    transport->onClose = [this](ConnectionId id, const std::string&) { EndConnection(id); };
    world.OnFrame(FrameStep::Receive, [this] {
      if (isActive) transport->Poll();
    });
    world.OnFrame(FrameStep::Send, [this] {
      if (isActive) Send();
      closed.clear();
    });
  }
  transport->Start(address, port);
  isActive = true;
  nextSend = 0;
  Interest().OnReset();
  Tell("server start", [](NetworkManager& game) { game.OnServerStart(); });
}

void NetServer::Stop(const std::string& reason) {
  if (!isActive) return;
  // The game hears of the stop while connections and objects still exist. Connections end next, so
  // the remaining objects have no observers when Remove runs.
  Tell("server stop", [](NetworkManager& game) { game.OnServerStop(); });
  while (!connections.empty()) EndConnection(connections.begin()->first);
  objects.ForEach([&](NetIdentity& identity) {
    Remove(identity);
    world.Destroy(&identity.GetObject());
  });
  if (interest) interest->OnReset();
  transport->Stop(reason);
  isActive = false;
}

void NetServer::Tell(const char* step, const std::function<void(NetworkManager&)>& action) {
  if (manager) Guard(manager.Get(), step, [&] { action(*manager); });
}

uint16_t NetServer::Port() const { return transport ? transport->Port() : 0; }

void NetServer::OnOpen(ConnectionId id, const std::string& address) {
  auto& connection =
      *(connections[id] = std::make_unique<Connection>(*this, id, address, world.time));
  connection.Send(TimeNotice{world.time});
  bool isWelcome = true;
  Tell("connection opening",
       [&](NetworkManager& game) { isWelcome = game.OnConnectionOpening(connection); });
  if (!isWelcome) connection.Close();
}

Connection* NetServer::FindConnection(ConnectionId id) const {
  auto found = connections.find(id);
  return found == connections.end() ? nullptr : found->second.get();
}

void NetServer::EndConnection(ConnectionId id) {
  Connection* connection = FindConnection(id);
  if (!connection) return;
  connection->isOpen = false;
  Tell("connection closing", [&](NetworkManager& game) { game.OnConnectionClosing(*connection); });
  if (NetIdentity* player = connection->Player()) world.Destroy(&player->GetObject());
  Tell("connection closed", [&](NetworkManager& game) { game.OnConnectionClosed(*connection); });
  connectionClosed(*connection);
  // Goes over byId itself because ForEach passes over objects that are ending, and these must drop
  // the pointer too.
  for (auto& [netId, identity] : objects.byId) std::erase(identity->observers, connection);
  connection->EndLife();
  // A handler may stop the server while OnMessage still uses the connection, so it is kept until
  // the Send step.
  closed.push_back(std::move(connections[id]));
  connections.erase(id);
}

// chargedUntil is a clock that each message moves on by 1 / messagesPerSecond; more than a second
// ahead of world time closes the connection. It lags at most 15 seconds behind, the credit of a
// silent client. At 1000 a second a message costs 1 ms, so after a long silence about 16000 pass
// at once, from 15 s behind to 1 s ahead.
void NetServer::Charge(Connection& sender, double messages) {
  double& until = sender.chargedUntil;
  until = std::max(until, world.time - longestStandstill) + messages / messagesPerSecond;
  if (until <= world.time + 1 || !sender.IsOpen()) return;
  LogWarning("Closed the connection from ", sender.address, ": it sends too many messages");
  sender.Close();
}

void NetServer::OnMessage(ConnectionId id, std::span<const uint8_t> bytes) {
  Connection* from = FindConnection(id);
  if (!from) return;
  Charge(*from, 1);
  if (!from->IsOpen()) return;
  try {
    Reader in(bytes, true);
    switch (in.Read<PacketKind>()) {
      case PacketKind::Message:
        return handlers.Run(from, TakesOrdersOf(*from), in);
      case PacketKind::Call:
        return RunCommand(*from, in);
      default:
        throw WireError("unknown kind");
    }
  } catch (const std::exception& error) {
    // The cooldown spares the log only. Every failure costs 6 messages, 1 on arrival and 5 here.
    if (complaint.TryBegin(1))
      LogWarning("message from ", from->address, " dropped: ", error.what());
    Charge(*from, priceOfUnreadable);
  }
}

bool NetServer::TakesOrdersOf(const Connection& client) const {
  const NetIdentity* player = client.Player();
  return player && (!takesOrders || takesOrders(*player));
}

// Throws for what timing can't explain, such as an index out of range, and OnMessage then charges
// extra. Returns silently where the object has ended, its owner has changed or the game takes no
// orders at the moment.
void NetServer::RunCommand(Connection& from, Reader& in) {
  const NetIdentity* identity = objects.Find(in.Read<uint32_t>());
  const auto place = in.Read<uint8_t>(), index = in.Read<uint8_t>();
  if (!identity) return;  // it may have ended while the command was on its way
  if (place >= identity->components.size()) throw WireError("command to an unknown component");
  const NetComponent* component = identity->components[place];
  if (!component || !component->IsAlive()) return;
  if (index >= component->calls.size()) throw WireError("unknown command");
  NetCall& command = *component->calls[index];
  if (command.direction != NetCall::Direction::ToServer) throw WireError("not a command");
  // AnyClient lifts the ownership check but still needs a player whose orders count; OwnerAnyTime
  // needs ownership alone.
  if (command.access != NetCall::AnyClient && identity->Owner() != &from) return;
  if (command.access != NetCall::OwnerAnyTime && !TakesOrdersOf(from)) return;
  command.Run(in, &from);
}

void NetServer::Spawn(Object& object) {
  auto* identity = object.Get<NetIdentity>();
  if (!isActive || !identity || !object.IsActive() || object.templateName.empty()) {
    LogError("cannot spawn \"", object.name, "\": ",
             !isActive            ? "the server is not active"
             : !identity          ? "it has no NetIdentity"
             : !object.IsActive() ? "it is not active"
                                  : "it comes from no template");
    return;
  }
  if (identity->server) return;
  identity->server = this;
  // Set, like isSending, before the start steps, so that components can use their id there. Nobody
  // observes the object yet; what the steps set travels in the spawn.
  identity->netId = ++lastNetId;
  objects.byId[identity->netId] = identity;
  for (NetComponent* component : identity->components)
    if (component) component->isSending = true;
  identity->RunStep("server start", [](NetComponent& component) { component.OnServerStart(); });
  if (!identity->IsAlive()) return;
  InterestManager& manager = Interest();
  manager.OnSpawned(*identity);
  // Set after OnSpawned: until then SetGroup doesn't reach the manager and RebuildObservers
  // returns at once, so the list is filled just once, below.
  identity->isShown = true;
  for (auto& [id, connection] : connections)
    if (connection->IsReady() && connection->IsOpen() &&
        (identity->Owner() == connection.get() || manager.MayObserve(*identity, *connection)))
      identity->observers.push_back(connection.get());
  SendSpawn(*identity, identity->observers);
}

void NetServer::AddPlayer(Connection& connection, Object& object) {
  auto* identity = object.Get<NetIdentity>();
  if (!connection.IsOpen() || !identity) return;
  if (connection.Player() || identity->Owner() || identity->server)
    return LogError("\"", object.name, "\" cannot be the player object of connection ",
                    connection.id, ": one of the two is taken");
  identity->owner = connection;
  connection.player = identity;
  // Must precede Spawn, which passes over connections that aren't ready. The client thus gets its
  // own object before those sent below.
  connection.isReady = true;
  Spawn(object);
  if (!identity->server) connection.player = nullptr;
  if (!connection.player) return;
  InterestManager& manager = Interest();
  objects.ForEach([&](NetIdentity& other) {
    if (other.IsObservedBy(connection) || !manager.MayObserve(other, connection)) return;
    other.observers.push_back(&connection);
    SendSpawn(other, {&connection});
  });
}

void NetServer::DetachPlayer(Connection& connection) {
  NetIdentity* player = connection.Player();
  if (!player) return;
  connection.player = nullptr;
  player->owner = nullptr;
  // Its client may see it again, as one of many.
  SendRemoval(*player, {&connection});
  std::erase(player->observers, &connection);
}

void NetServer::Remove(NetIdentity& identity) {
  if (!identity.server) return;
  if (interest) interest->OnRemoved(identity);
  // Id and observers are still in place, so a component's last messages go out ahead of the
  // removal.
  identity.RunStep("server stop", [](NetComponent& component) { component.OnServerStop(); });
  SendRemoval(identity, identity.observers);
  identity.observers.clear();
  // Comes after the stop steps, which may change fields and list the object again. A pointer left
  // behind would dangle at the next Send.
  if (std::exchange(identity.isListed, false)) std::erase(changedObjects, &identity);
  for (NetComponent* component : identity.components)
    if (component) component->isSending = false;
  objects.byId.erase(identity.netId);
  identity.netId = 0;
  identity.server = nullptr;
  identity.isShown = false;
}

void NetServer::SetInterest(InterestManager* next) {
  if (interest == next) return;
  if (interest) interest->OnReset();
  interest = next;
}

InterestManager& NetServer::Interest() {
  if (!interest) {
    Object& object = world.Create("Interest");
    object.survivesSceneChange = true;
    interest = object.Add<InterestManager>();
  }
  return *interest;
}

void NetServer::RebuildObservers(NetIdentity& identity) {
  if (!identity.isShown || !identity.IsAlive()) return;
  // Taken out of the member, so that a rebuild started within this one can't overwrite it. The
  // memory goes back at the end.
  ObserverSet next = std::exchange(spareSet, {});
  next.connections.clear();
  if (Connection* owner = identity.Owner()) next.Add(*owner);
  try {
    Interest().Rebuild(identity, next);
  } catch (...) {
    return ReportException(&identity, "observer rebuild");
  }
  // As a rule, nothing has changed.
  if (next.connections == identity.observers) {
    spareSet = std::move(next);
    return;
  }
  auto joiners = std::exchange(spareJoiners, {}), leavers = std::exchange(spareLeavers, {});
  joiners.clear(), leavers.clear();
  for (Connection* connection : identity.observers)
    if (!next.Contains(*connection)) leavers.push_back(connection);
  std::swap(identity.observers, next.connections);
  // next now holds the old observers, and their places are written anew so that Contains answers
  // for that list. With observers A, B and a new set B, C: A leaves, the swap puts A, B into next,
  // and C, not found there, joins.
  for (size_t i = 0; i < next.connections.size(); ++i) next.connections[i]->placeInSet = i;
  for (Connection* connection : identity.observers)
    if (!next.Contains(*connection)) joiners.push_back(connection);
  spareSet = std::move(next);
  SendRemoval(identity, leavers);
  SendSpawn(identity, joiners);
  spareJoiners = std::move(joiners), spareLeavers = std::move(leavers);
}

void NetServer::RepeatState(NetIdentity& identity, Connection& observer) {
  if (identity.IsObservedBy(observer)) SendSpawn(identity, {&observer});
}

void NetServer::SendTo(const std::vector<Connection*>& receivers, const Connection* except,
                       std::span<const uint8_t> bytes, Channel channel) {
  receiverIds.clear();
  for (const Connection* receiver : receivers)
    if (receiver != except && receiver->isOpen) receiverIds.push_back(receiver->id);
  if (!receiverIds.empty()) transport->Send(receiverIds, channel, bytes);
}

void NetServer::SendToAllBytes(std::span<const uint8_t> bytes) {
  receiverIds.clear();
  for (auto& [id, connection] : connections)
    if (connection->isOpen) receiverIds.push_back(id);
  if (!receiverIds.empty()) transport->Send(receiverIds, Channel::Reliable, bytes);
}

void NetServer::SendSpawn(NetIdentity& identity, const std::vector<Connection*>& receivers) {
  Connection* const owner = identity.Owner();
  const bool ownerReceives =
      owner && std::find(receivers.begin(), receivers.end(), owner) != receivers.end();
  // Writes one block per place, left empty for a removed component and, in the version for others,
  // for one with syncToOwnerOnly. Without the empty blocks, later components would be read at the
  // wrong place.
  auto encode = [&](bool forOwner) {
    state.Clear();
    state.Write(PacketKind::Spawn);
    state.Write(identity.netId);
    state.Write(forOwner);
    state.Write(identity.GetObject().templateName);
    state.Write(identity.GetObject().Position());
    for (NetComponent* component : identity.components)
      state.WriteBlock([&] {
        if (component && (forOwner || !component->syncToOwnerOnly))
          component->WriteState(state, payload);
      });
    return state.Bytes();
  };
  try {
    if (ownerReceives) transport->Send(owner->id, Channel::Reliable, encode(true));
    // ownerReceives counts as 0 or 1. With the owner as sole receiver, 1 > 1 is false and the
    // second encoding is spared; with one more, 2 > 1 sends it to the rest.
    if (receivers.size() > ownerReceives) SendTo(receivers, owner, encode(false));
  } catch (...) {
    ReportException(&identity, "spawn");
  }
}

void NetServer::SendRemoval(const NetIdentity& identity,
                            const std::vector<Connection*>& receivers) {
  if (receivers.empty()) return;
  scratch.Clear();
  scratch.Write(PacketKind::Remove);
  scratch.Write(identity.netId);
  SendTo(receivers, nullptr, scratch.Bytes());
}

void NetServer::Send() {
  // Frames are never quite as long as planned: half of one early is in time.
  const double now = world.time + world.deltaTime / 2;
  if (now >= nextSend) {
    // Counts on from the planned time, which keeps the average rate, but doesn't catch up on
    // missed rounds. At 20 a second, a round planned for 10.00 and run at 10.01 sets 10.05; after
    // a stall until 12.00 it sets 12.00.
    nextSend = std::max(nextSend + 1.0 / sendRate, world.time);
    // What changes or is put off during the round goes into the other list and waits for the next.
    // isListed is cleared before SendChanges so that an object can enter it again.
    std::swap(changedObjects, sending);
    for (NetIdentity* identity : sending) {
      identity->isListed = false;
      SendChanges(*identity, now);
    }
    sending.clear();
  }
  transport->Flush();
}

void NetServer::SendChanges(NetIdentity& identity, double now) {
  scratch.Clear();
  scratch.Write(PacketKind::Changes);
  scratch.Write(identity.netId);
  const size_t headSize = scratch.Size();
  ownerPart.Clear();
  // Visits the set bits from the lowest: 1010 in binary gives place 1, then 3. The mask is emptied
  // beforehand, so marks made in the loop last until the next round.
  for (uint64_t left = std::exchange(identity.changedComponents, 0); left; left &= left - 1) {
    const auto place = uint8_t(std::countr_zero(left));
    NetComponent* component = identity.components[place];
    if (!component) continue;
    if (now < component->nextSend) {
      // Not due yet under its syncInterval: it is marked again, with no new field, for the next
      // round.
      component->MarkChanged(0);
      continue;
    }
    component->nextSend = world.time + component->syncInterval;
    // Nobody has to be told, and whoever joins later gets the whole state from SendSpawn.
    if (identity.observers.empty()) {
      component->ForgetChanges();
      continue;
    }
    Writer& out = component->syncToOwnerOnly ? ownerPart : scratch;
    const size_t start = out.Size();
    try {
      out.Write(place);
      out.WriteBlock([&] { component->WriteChanges(out); });
    } catch (...) {  // a text too long to travel, for one
      ReportException(component, "sending of changes");
      // Cuts off the half-written entry, so that the other components' changes still go out. The
      // failed ones are forgotten below and aren't tried again.
      out.Truncate(start);
    }
    component->ForgetChanges();
  }
  // The owner gets one packet with both parts, so SendTo leaves it out, and its part is appended
  // only after the others' packet is sent. With nothing for the owner alone, this is null and it
  // gets the common packet.
  Connection* const owner = ownerPart.Size() ? identity.Owner() : nullptr;
  if (scratch.Size() > headSize) SendTo(identity.observers, owner, scratch.Bytes());
  if (!owner || !owner->isOpen) return;
  scratch.WriteBytes(ownerPart.Bytes());
  transport->Send(owner->id, Channel::Reliable, scratch.Bytes());
}
