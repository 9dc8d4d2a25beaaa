#pragma once
#include <deque>
#include <vector>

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
  bool IsWaiting(const Connection& client) const;  // for anything from its last request
  void AnswerRequests();
  void RepeatObjects();

  struct Answer {
    Ref<Connection> client;
    std::vector<Ref<NetIdentity>> objects;  // not repeated yet
  };
  std::deque<Ref<Connection>> requests;  // of clients that have stood still
  std::deque<Answer> answers;
};
