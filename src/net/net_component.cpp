/*
 * Carries a component's fields and calls between its memory and the wire. Fields are named by
 * their bit in a mask and calls by their place, both in order of construction, so server and
 * client must declare them alike. MarkChanged notes a change in the component, in its object and
 * in the server's list of changed objects. What WriteState and WriteChanges put out, ReadState and
 * ReadChanges take in the same order.
 */
#include "net/net_component.h"

#include <bit>

#include "engine/log.h"
#include "engine/object.h"
#include "net/net_call.h"
#include "net/net_client.h"
#include "net/net_identity.h"
#include "net/net_server.h"

NetComponent::~NetComponent() {
  // Leaves a gap instead of closing up: messages name components by place, so the others must keep
  // theirs.
  if (identity) identity->components[place] = nullptr;
}

uint32_t NetComponent::NetId() const { return identity ? identity->NetId() : 0; }
Connection* NetComponent::Owner() const { return identity ? identity->Owner() : nullptr; }
bool NetComponent::IsLocalPlayer() const { return identity && identity->IsLocalPlayer(); }

NetField::NetField(NetComponent& owner) : owner(owner), bit(1ull << owner.fields.size()) {
  if (owner.fields.size() == 64) throw std::logic_error("more than 64 fields in one component");
  owner.fields.push_back(this);
}

void NetComponent::MarkChanged(uint64_t field) {
  changed |= field;
  identity->changedComponents |= 1ull << place;
  // isListed keeps an object from being listed twice, however many of its fields change.
  if (std::exchange(identity->isListed, true)) return;
  identity->server->changedObjects.push_back(identity);
}

void NetComponent::ComplainIfLeftOut() {
  if (hasComplained || !HasObject()) return;  // fields are also set while a component is made
  const auto* above = GetObject().GetAbove<NetIdentity>();
  if (!above || !above->netId) return;
  hasComplained = true;
  LogError(ClassName(), " was added to \"", GetObject().name,
           "\" at run time: it shares nothing over the network");
}

void NetComponent::WriteState(Writer& out, Writer& payload) {
  payload.Clear();
  // A payload that fails halfway is dropped whole, and the fields still go out.
  if (!Guard(this, "spawn payload", [&] { WriteSpawnPayload(payload); })) payload.Clear();
  for (NetField* field : fields) field->WriteState(out);
  out.WriteBytes(payload.Bytes());
}

void NetComponent::WriteChanges(Writer& out) const {
  // If changed is 5, binary 101, the mask is followed by field 0 and field 2, lowest first.
  out.Write(changed);
  for (uint64_t left = changed; left; left &= left - 1)
    fields[size_t(std::countr_zero(left))]->WriteChange(out);
}

void NetComponent::ForgetChanges() {
  for (uint64_t left = std::exchange(changed, 0); left; left &= left - 1)
    fields[size_t(std::countr_zero(left))]->ForgetChange();
}

void NetComponent::ReadState(Reader& in) {
  for (NetField* field : fields) field->ReadState(in);
}

void NetComponent::ReadChanges(Reader& in) {
  auto left = in.Read<uint64_t>();
  // With 3 fields a mask of 8 leaves 1 after the shift and is refused. With 64 each bit has a
  // field, and a shift by 64 would be undefined.
  if (fields.size() < 64 && left >> fields.size()) throw WireError("change of an unknown field");
  for (; left; left &= left - 1) fields[size_t(std::countr_zero(left))]->ReadChange(in);
}

void NetComponent::RunHooks() {
  for (NetField* field : fields) Guard(this, "change hook", [&] { field->RunHook(); });
}

NetCall::NetCall(NetComponent& owner, Direction direction, Access access, Channel channel)
    : owner(owner),
      direction(direction),
      access(access),
      channel(channel),
      place(uint8_t(owner.calls.size())) {
  if (owner.calls.size() == 256) throw std::logic_error("more than 256 calls in one component");
  owner.calls.push_back(this);
}

Writer* NetCall::Begin() const {
  const NetIdentity* identity = owner.identity;
  if (!identity) {
    owner.ComplainIfLeftOut();
    return nullptr;
  }
  if (direction == Direction::ToClient && !identity->server) {
    if (!IsServerActive())
      LogWarning("[Server] call of ", owner.ClassName(), " made when server was not active");
    return nullptr;
  }
  // A command is dropped here already if the object has no net id or, for OwnerOnly, is not the
  // local player.
  if (direction == Direction::ToServer &&
      (!identity->netId || (access == OwnerOnly && !identity->isLocalPlayer)))
    return nullptr;
  // The buffer is shared, so a call has to be filled and sent before the next one begins.
  Writer& call = identity->server ? identity->server->scratch : NetClient::Current().scratch;
  call.Clear();
  call.Write(PacketKind::Call);
  call.Write(identity->netId);
  call.Write(owner.place);
  call.Write(place);
  return &call;
}

void NetCall::SendToServer(const Writer& call) const {
  NetClient::Current().SendBytes(call.Bytes(), channel);
}
void NetCall::SendToObservers(const Writer& call) const {
  NetServer& server = *owner.identity->server;
  server.SendTo(owner.identity->observers, nullptr, call.Bytes(), channel);
}
void NetCall::SendTo(Connection& receiver, const Writer& call) const {
  if (receiver.IsOpen())
    owner.identity->server->transport->Send(receiver.id, channel, call.Bytes());
}
Connection* NetCall::OwnerConnection() const { return owner.Owner(); }
