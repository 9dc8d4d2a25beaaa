/*
 * Keeps a client's copies of the server's objects up to date. Connect sets up the transport and
 * hooks Receive and the flush into the frame; Receive polls, and each packet goes through
 * OnMessage, which picks the path by its first byte. A spawn creates an object or refreshes a
 * known one, changes and calls find theirs by net id, and a removal or the close of the connection
 * stops and destroys it. Changes, calls and removals for unknown ids are ignored, while an
 * unreadable packet ends in an exception that OnMessage catches.
 */
#include "net/net_client.h"

#include "engine/log.h"
#include "engine/world.h"
#include "net/net_call.h"
#include "net/session_messages.h"

static const PerWorld<NetClient> client;
NetClient& NetClient::Current() { return *client; }

NetClient::NetClient()
    : makeTransport([this] { return MakeClientTransport(knownServers); }), world(World::Current()) {
  knownServers.get = [this](auto& server) {
    return world.settings.GetString("ServerKey " + server);
  };
  knownServers.set = [this](auto& server, auto& key) {
    world.settings.SetString("ServerKey " + server, key);
    world.settings.Save();
  };
  Handle<TimeNotice>(
      [this](TimeNotice& notice) { clock.AddNotice(notice.serverTime, world.time); });
  Handle<TimeAnswer>(
      [this](TimeAnswer& answer) { clock.AddAnswer(answer.asked, answer.serverTime, world.time); });
}
NetClient::~NetClient() {
  if (transport) transport->onClose = nullptr;  // nobody is left to hear it
}

void NetClient::Connect(const std::string& host, uint16_t port) {
  // The transport and the frame steps are set up once and serve all later connections; doing it
  // again would poll twice in a frame.
  if (!transport) {
    transport = makeTransport();
    transport->onOpen = [this] {
      clock.Reset();
      nextTimeQuestion = 0;
      connected();
    };
    transport->onMessage = [this](Channel, ClientTransport::Message message) {
      OnMessage(message);
    };
    transport->onClose = [this](const std::string& reason) { OnClose(reason); };
    world.OnFrame(FrameStep::Receive, [this] { Receive(); });
    world.OnFrame(FrameStep::Send, [this] { transport->Flush(); });
  }
  transport->Connect(host, port);
}

void NetClient::Disconnect() {
  if (IsActive()) transport->Disconnect();
}

bool NetClient::IsActive() const { return transport && transport->IsActive(); }
bool NetClient::IsConnected() const { return transport && transport->IsConnected(); }
double NetClient::RoundTripTime() const { return IsConnected() ? transport->RoundTripTime() : 0; }
uint64_t NetClient::BytesReceived() const { return transport ? transport->BytesReceived() : 0; }
double NetClient::SecondsOfSilence() const { return IsConnected() ? world.time - lastHeard : 0; }

void NetClient::AskForPlayer() { Send(PlayerRequest{}); }
void NetClient::SendBytes(std::span<const uint8_t> bytes, Channel channel) {
  transport->Send(channel, bytes);
}

void NetClient::Receive() {
  clock.Advance(world.deltaTime);
  transport->Poll();
  // The total grows with what arrives, so a changed total marks this moment as the last sign of
  // life.
  if (const uint64_t bytes = BytesReceived(); std::exchange(bytesHeard, bytes) != bytes)
    lastHeard = world.time;
  if (!IsConnected() || world.time < nextTimeQuestion) return;
  // Up to ten questions a second until the clock has settled, then one.
  nextTimeQuestion = world.time + (clock.IsSettled() ? 1 : 0.1);
  Send(TimeQuestion{world.time, float(RoundTripTime())}, Channel::Unreliable);
}

void NetClient::OnMessage(std::span<const uint8_t> bytes) {
  try {
    Reader in(bytes);
    switch (in.Read<PacketKind>()) {
      case PacketKind::Message:
        return handlers.Run(nullptr, true, in);
      case PacketKind::Spawn:
        return RunSpawn(in);
      case PacketKind::Remove: {
        NetIdentity* identity = objects.Find(in.Read<uint32_t>());
        if (!identity) return;
        // Has to come before Destroy: OnClientStop runs while the object is whole and still has
        // its id.
        Remove(*identity);
        return world.Destroy(&identity->GetObject());
      }
      case PacketKind::Changes:
        return RunChanges(in);
      case PacketKind::Call:
        return RunCall(in);
      default:
        throw WireError("unknown kind");
    }
  } catch (const std::exception& error) {
    if (complaint.TryBegin(1)) LogWarning("message from the server dropped: ", error.what());
  }
}

void NetClient::OnClose(const std::string& reason) {
  isReady = false;
  objects.ForEach([&](NetIdentity& identity) {
    Remove(identity);
    world.Destroy(&identity.GetObject());
  });
  disconnected(reason);
}

void NetClient::RunSpawn(Reader& in) {
  const auto netId = in.Read<uint32_t>();
  const bool isOwn = in.Read<bool>();
  const auto templateName = in.Read<std::string>();
  const auto position = in.Read<Vec3>();
  // An object that is here already is only refreshed; its template and position were read just to
  // get to the state behind them.
  if (NetIdentity* known = objects.Find(netId)) return ApplyState(*known, in);

  Object* original = world.Template(templateName);
  if (!original) throw std::runtime_error("no such template: " + templateName);
  arrivingNetId = netId;
  isOwnArriving = isOwn;
  Object& object = world.Instantiate(*original, position);
  object.SetActive(true);
  auto* identity = object.Get<NetIdentity>();
  // Adopt sets arrivingNetId to 0, so a number left over means that no identity took it. The
  // exchange clears it as well, lest an object created later adopt it.
  if (std::exchange(arrivingNetId, 0) || !identity) {
    world.Destroy(&object);
    throw std::runtime_error("template without a NetIdentity: " + templateName);
  }
  // State comes before the start steps, so OnClientStart finds the server's values instead of the
  // template's.
  ApplyState(*identity, in);
  identity->RunStep("client start", [](NetComponent& component) { component.OnClientStart(); });
  if (isOwn)
    identity->RunStep("local player start",
                      [](NetComponent& component) { component.OnLocalPlayerStart(); });
}

// Outside a spawn arrivingNetId is 0, and the identity is not entered in objects. The first
// identity of a spawned object takes the number; a second would get 0.
void NetClient::Adopt(NetIdentity& identity) {
  identity.netId = std::exchange(arrivingNetId, 0);
  if (!identity.netId) return;
  objects.byId[identity.netId] = &identity;
  identity.isLocalPlayer = isOwnArriving;
  if (!isOwnArriving) return;
  localPlayer = identity;
  isReady = true;
}

void NetClient::ApplyState(NetIdentity& identity, Reader& in) {
  arrivingStates.clear();
  for (size_t i = 0; i < identity.components.size(); ++i) {
    // Read even for a component that is gone, or the next component would get this one's block.
    Reader state = in.ReadBlock();
    NetComponent* component = identity.components[i];
    if (!component || !component->IsAlive()) continue;
    if (!component->fields.empty() && !state.BytesLeft()) continue;  // meant for the owner only
    component->ReadState(state);
    // What remains of the block after the fields is the spawn payload, read last.
    arrivingStates.emplace_back(component, state);
  }
  // Hooks wait until the fields of all components are read, so they can look at the others' new
  // values.
  for (auto& [component, payload] : arrivingStates) component->RunHooks();
  for (auto& [component, payload] : arrivingStates)
    Guard(component, "spawn payload", [&] { component->ReadSpawnPayload(payload); });
}

void NetClient::RunChanges(Reader& in) {
  NetIdentity* identity = objects.Find(in.Read<uint32_t>());
  if (!identity) return;
  arrivingStates.clear();
  while (in.BytesLeft()) {
    const auto place = in.Read<uint8_t>();
    Reader changes = in.ReadBlock();
    NetComponent* component = identity->components.at(place);
    if (!component || !component->IsAlive()) continue;
    component->ReadChanges(changes);
    arrivingStates.emplace_back(component, changes);
  }
  for (auto& [component, rest] : arrivingStates) component->RunHooks();
}

void NetClient::RunCall(Reader& in) {
  NetIdentity* identity = objects.Find(in.Read<uint32_t>());
  if (!identity) return;
  NetComponent* component = identity->components.at(in.Read<uint8_t>());
  if (!component || !component->IsAlive()) return;
  NetCall& call = *component->calls.at(in.Read<uint8_t>());
  // Only what is declared for clients runs here; a command arriving from the server is ignored.
  if (call.direction == NetCall::Direction::ToClient) call.Run(in, nullptr);
}

// Clearing the id makes a second Remove do nothing, so OnClientStop is not run twice for one
// spawn.
void NetClient::Remove(NetIdentity& identity) {
  if (!identity.netId) return;
  identity.RunStep("client stop", [](NetComponent& component) { component.OnClientStop(); });
  objects.byId.erase(std::exchange(identity.netId, 0));
}
