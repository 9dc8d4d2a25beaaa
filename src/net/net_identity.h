#pragma once
#include <functional>
#include <map>
#include <vector>

#include "net/connection.h"
#include "net/synced.h"

// Makes an object known beyond its world. It stands first on the object's template, before the
// components that it carries over the network.
class NetIdentity final : public NetComponent {
 public:
  NetIdentity();
  ~NetIdentity();

  uint32_t NetId() const { return netId; }  // 0 while it isn't spawned
  Connection* Owner() const { return owner.Get(); }
  bool IsLocalPlayer() const { return isLocalPlayer; }
  // Objects see each other only within a group. Empty = none.
  const Guid& Group() const { return group; }
  void SetGroup(const Guid& next);  // throws a std::logic_error without an active server

  bool isSeenFromAfar = false;  // by its whole group, on the server

  // How far its player sees; 0 = as usual. Its owner is told, too.
  Synced<int> visionRange{this};

  const std::vector<Connection*>& Observers() const { return observers; }
  bool IsObservedBy(const Connection& connection) const;

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnDestroy() override;

 private:
  friend class NetClient;
  friend class NetCall;
  friend class NetComponent;
  friend class NetServer;
  void RunStep(const char* name, const std::function<void(NetComponent&)>& step);

  uint32_t netId = 0;
  Ref<Connection> owner;
  Guid group;
  bool isLocalPlayer = false;
  std::vector<NetComponent*> components;  // as they travel; none where one was removed
  uint64_t changedComponents = 0;
  bool isListed = false;  // among the server's changed objects
  bool isShown = false;   // its observers are known; before, it has none
  std::vector<Connection*> observers;
  NetServer* server = nullptr;  // while it is spawned on one
};

// The spawned objects of a world, by net id. Objects may come and go during a visit.
class NetObjects {
 public:
  NetIdentity* Find(uint32_t netId) const;
  size_t Count() const { return byId.size(); }
  void ForEach(auto&& visit) const {
    for (auto at = byId.begin(); at != byId.end();) {
      const uint32_t netId = at->first;
      if (at->second->IsAlive()) visit(*at->second);
      at = byId.upper_bound(netId);
    }
  }

 private:
  friend class NetClient;
  friend class NetServer;
  std::map<uint32_t, NetIdentity*> byId;
};

// An object travels as its net id and arrives as none where the receiver doesn't know it.
void WriteValue(Writer& out, const Ref<NetIdentity>& identity);
void ReadValue(Reader& in, Ref<NetIdentity>& identity);
