#pragma once
#include <deque>
#include <unordered_map>
#include <vector>

#include "engine/routine.h"
#include "net/transport.h"

class Connection;
class NetIdentity;

// Puts right what clients see: of players who have just come, changed the map or stood still. The
// work waits in queues, and each frame does a part of it.
class WorldResync {
 public:
  float leastRebuildInterval = 0.25;  // seconds between two rebuilds around one centre

  // Works out anew who sees the objects around this one, itself included.
  void RebuildAround(NetIdentity& center);
  // Sends these objects' whole state again to everybody who sees them.
  void ResyncAround(NetIdentity& center);

  // A client has stood still and wants to see how things are now.
  void OnRequest(Connection& client);
  void Forget(const Connection& client);

  void AnswerRequests(int most);
  void RebuildObservers(int most);
  void ResyncObjects(int most, double milliseconds);

  // Shows a player who logs in the sea around the ship. The second time only what may have gone
  // wrong meanwhile is repeated.
  Routine ShowWorld(Ref<Connection> client, Ref<NetIdentity> ship, bool isFirst);

 private:
  struct Rebuild {
    uint32_t center;
    std::vector<Ref<NetIdentity>> targets;
  };
  static Routine SendRoutesAround(Ref<Connection> client, Ref<NetIdentity> ship);

  std::deque<Ref<Connection>> requests;
  std::unordered_map<ConnectionId, double> lastRequests;
  std::deque<Rebuild> rebuilds;
  std::deque<std::pair<double, uint32_t>> recentRebuilds;  // when, and around whom
  std::deque<Ref<NetIdentity>> resyncs;
};
