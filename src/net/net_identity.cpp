/*
 * Collects an object's network components into one numbered list and ties that list to the server
 * or client that knows the object. Packets name a component by its number, so both sides must
 * build the same components in the same order. OnCreate numbers them, RunStep walks them, and
 * OnDestroy signs the object off where it was spawned.
 */
#include "net/net_identity.h"

#include <algorithm>
#include <stdexcept>

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/net_server.h"

static const Registered<NetIdentity> registered;

NetIdentity::NetIdentity() { syncToOwnerOnly = true; }

NetIdentity::~NetIdentity() {
  for (NetComponent* component : components)
    if (component) component->identity = nullptr;
}

void NetIdentity::Fields(FieldVisitor& field) { field("visionRange", visionRange); }

void NetIdentity::OnCreate() {
  auto found = GetObject().GetAllBelow<NetComponent>(true);
  // changedComponents has one bit per place, so 63 is the highest place that can be marked.
  // Components cut off here keep a null identity.
  if (found.size() > 64) {
    LogError("\"", GetObject().name, "\" has more than 64 network components; the rest is local");
    found.resize(64);
  }
  for (NetComponent* component : found) {
    component->identity = this;
    component->place = uint8_t(components.size());
    components.push_back(component);
  }
  if (!IsServerActive()) NetClient::Current().Adopt(*this);
}

void NetIdentity::OnDestroy() {
  if (server)
    server->Remove(*this);
  else if (netId)
    NetClient::Current().Remove(*this);
}

void NetIdentity::SetGroup(const Guid& next) {
  if (!IsServerActive()) throw std::logic_error("only an active server sets a visibility group");
  if (next == group) return;
  // The interest manager needs the old group, which the identity no longer holds. An object that
  // isn't shown yet has no observers to revise.
  const Guid before = std::exchange(group, next);
  if (isShown) server->Interest().OnGroupChanged(*this, before);
}

bool NetIdentity::IsObservedBy(const Connection& connection) const {
  return std::find(observers.begin(), observers.end(), &connection) != observers.end();
}

void NetIdentity::RunStep(const char* name, const std::function<void(NetComponent&)>& step) {
  for (size_t i = 0; i < components.size(); ++i)
    if (NetComponent* component = components[i]) Guard(component, name, [&] { step(*component); });
}

NetIdentity* NetObjects::Find(uint32_t netId) const {
  auto found = byId.find(netId);
  return found != byId.end() && found->second->IsAlive() ? found->second : nullptr;
}

void WriteValue(Writer& out, const Ref<NetIdentity>& identity) {
  // 0 stands for none: the server's ids start at 1.
  out.Write(identity ? identity->NetId() : 0u);
}
void ReadValue(Reader& in, Ref<NetIdentity>& identity) {
  identity = FindSpawned(in.Read<uint32_t>());
}
