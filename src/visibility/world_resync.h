#pragma once
#include <deque>

#include "engine/component.h"

class Connection;
class NetIdentity;

// Puts right what clients see whose player has changed the map or stood still. The work waits in
// queues, and each frame does a part of it.
class WorldResync final : public Component {
 public:
  // Works out anew who sees the objects around this one, itself included.
  static void RebuildAround(NetIdentity& center);

  void OnStart() override;
  void OnUpdate() override;

 private:
  void AnswerRequests();
  void RepeatObjects();

  struct Repeat {
    Ref<Connection> client;
    Ref<NetIdentity> object;
  };
  std::deque<Ref<Connection>> requests;  // of clients that have stood still
  std::deque<Repeat> repeats;
};
