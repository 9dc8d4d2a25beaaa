#pragma once
#include <vector>

#include "engine/component.h"
#include "engine/digest.h"

class Connection;
class NetIdentity;

// The connections that shall observe an object, while an interest manager works them out.
class ObserverSet {
 public:
  void Add(Connection& connection);  // once; connections that aren't ready are left out
  bool Contains(const Connection& connection) const;

 private:
  friend class NetServer;
  std::vector<Connection*> connections;
};

// Decides which clients know which objects. This one shows everything to everybody in the same
// visibility group; the game derives its own and installs it with NetServer::SetInterest. Whatever
// the answer, the owner observes its object. A sweep over time belongs into OnLateUpdate.
class InterestManager : public Component {
 public:
  // Asked for each ready connection when an object spawns, and for each object when a connection
  // becomes ready.
  virtual bool MayObserve(const NetIdentity& identity, const Connection& connection);
  // Asked by NetServer::RebuildObservers. May not rebuild another object meanwhile.
  virtual void Rebuild(NetIdentity& identity, ObserverSet& observers);

  virtual void OnSpawned(NetIdentity&) {}
  virtual void OnRemoved(NetIdentity&) {}  // the object still has its components
  virtual void OnGroupChanged(NetIdentity& identity, const Guid& before);
  virtual void OnReset() {}  // the server starts or stops
};
