#pragma once

class NetIdentity;

// Objects whose observers are to be worked out anew: because they have moved on, changed the map,
// or a player near them has. The interest manager works through them at the end of each frame, some
// at a time.
class ObserverRebuildQueue {
 public:
  static constexpr int MaxRebuildsPerFrame = 24;

  static void Enqueue(NetIdentity& identity);  // once, until its turn comes
  static void Process();
};
