#pragma once
#include "engine/vector.h"
#include "net/synced.h"

class BoxCollider;

// How a computer ship sails. The server moves it along a route, and clients replay that.
class NpcRouteMove : public NetComponent {
 public:
  Synced<float> fieldsPerSecond{this, 5.5f};  // cells a second
  Synced<float> speedMultiplier{this, 1};

  // On the server.
  void ServerSetTarget(Vec2 /*worldTarget*/) {}
  void ServerStopImmediate() {}
  void ServerTickMovement(float /*seconds*/) {}
  void ForcePositionSync() {}
  void ServerSendCurrentRouteResync() {}
  void SetSeaBounds(BoxCollider*) {}
  BoxCollider* GetSeaBounds() const { return nullptr; }

  // On a client.
  void ClientStopImmediate() {}  // until the server's next word
  void ResetRemotePosition(Vec3) {}
  void MarkHardResyncPending() {}

  // What sprites, wakes and muzzles go by, on both sides.
  bool IsMovingForVisual() const { return false; }
  Vec2 MoveDirForVisual() const { return {}; }
};
