#pragma once
#include <deque>

#include "engine/component.h"

class Connection;
class NetIdentity;

// Puts right what clients see: of players who have just come, changed the map or stood still. The
// work waits in queues, and each frame does a part of it.
class WorldResync final : public Component {
 public:
  // Works out anew who sees the objects around this one, itself included.
  static void RebuildAround(NetIdentity& center);
  // Sends these objects' whole state again to everybody who sees them.
  void ResyncAround(NetIdentity& center);
  // Shows a player who logs in the sea around the ship. The second time only what may have gone
  // wrong meanwhile is repeated.
  Routine ShowWorld(Ref<Connection> client, Ref<NetIdentity> ship, bool isFirst);

  void OnStart() override;
  void OnUpdate() override;

 private:
  void AnswerRequests();
  void ResyncObjects();

  std::deque<Ref<Connection>> requests;  // of clients that have stood still
  std::deque<Ref<NetIdentity>> resyncs;
};
