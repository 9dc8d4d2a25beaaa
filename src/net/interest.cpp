/*
 * Works out who observes an object by asking MayObserve about each connection and collecting the
 * approved ones, while a change of group has the server rebuild the objects concerned.
 */
#include "net/interest.h"

#include "net/net_identity.h"
#include "net/net_server.h"

static const Registered<InterestManager> registered;

void ObserverSet::Add(Connection& connection) {
  if (!connection.IsReady() || !connection.IsOpen() || Contains(connection)) return;
  connection.placeInSet = connections.size();
  connections.push_back(&connection);
}

// placeInSet may be left over from another set, so it counts only if it lies within this one and
// the entry there is this very connection.
bool ObserverSet::Contains(const Connection& connection) const {
  return connection.placeInSet < connections.size() &&
         connections[connection.placeInSet] == &connection;
}

bool InterestManager::MayObserve(const NetIdentity& identity, const Connection& connection) {
  const NetIdentity* player = connection.Player();
  return player && player->Group() == identity.Group();
}

void InterestManager::Rebuild(NetIdentity& identity, ObserverSet& observers) {
  NetServer::Current().ForEachConnection([&](Connection& connection) {
    if (MayObserve(identity, connection)) observers.Add(connection);
  });
}

// A player who changes the group sees all others of both groups change.
void InterestManager::OnGroupChanged(NetIdentity& identity, const Guid& before) {
  NetServer& server = NetServer::Current();
  // No player's view moves with an unowned object, so only its own observers are rebuilt.
  if (!identity.Owner()) return server.RebuildObservers(identity);
  server.objects.ForEach([&](NetIdentity& other) {
    if (other.Group() == before || other.Group() == identity.Group())
      server.RebuildObservers(other);
  });
}
