#pragma once
#include <string>
#include <string_view>

#include "engine/cooldown.h"
#include "engine/grid.h"
#include "net/synced.h"
#include "world/owner_watch.h"
#include "world/sea_area.h"
#include "world/ship_helm.h"
#include "world/ship_identity.h"
#include "world/ship_replay.h"
#include "world/ship_voyage.h"
#include "world/visible_course.h"

// How a player's ship sails. Its owner asks for a place, the server plans the way there and sails
// it, and every client, the owner's too, replays that voyage cell by cell. This component is what
// others deal with; its parts do the work:
//
//   server   ShipHelm    turns orders into routes
//            ShipVoyage  sails a route and tells the clients
//            OwnerWatch  keeps the owner's picture of the ship close to the truth
//   client   ShipReplay  shows the voyage
//            HelmLink    the owner's line to the helm
class ShipRouteMove final : public ShipIdentity, public VisibleCourse {
 public:
  Synced<float> fieldsPerSecond{this, 4.4595f};  // cells a second
  Synced<float> speedMultiplier{this, 1};
  Synced<Vec3> syncPos{this};  // refreshed about once a second while the ship sails
  Synced<bool> netMoving{this};
  Synced<Vec2> netMoveDir{this, {}, &ShipRouteMove::OnNetMoveDirChanged};  // length 1, or none
  // Commands from before the last teleport don't count.
  Synced<uint32_t> teleportEpoch{this, 0, &ShipRouteMove::OnTeleportSeen};

  // On the server.
  void ServerSetTarget(Vec2 worldTarget);
  void ServerOrderMove(Vec2 offset);  // as if its owner had clicked there
  void StopMove_Server(std::string_view reason);
  // Sends a moving ship some cells aside, against its heading. False when it stays on its course.
  bool ServerTryStartParkingMove(int cells, int maxSearchRadius);
  bool IsPlayerMovementLockedByDeathOrRevor_Server() const { return helm.IsLocked(); }
  void ApplySailSpeedBonus(float sailMultiplier);  // after a change of sails or elite ship
  float TakeFastestPace();  // cells a second that it could make since the last call

  // Draws the chart of a map in the next frame, before a ship needs it.
  static void EnsureServerPathWarmup(Component& host, Grid* grid, BoxCollider* sea);

  // On either side: the ship stops at once, where it is.
  void ForceStopAllMovement();
  // On either side: the ship is somewhere else. What its owner ordered before no longer counts.
  void ForceTeleportSnap(Vec3 authoritativePos, float graceSeconds);

  // The sea box of the ship's map. Whoever changes the map sets it, on both sides.
  void SetSeaBounds(BoxCollider* newBounds);
  BoxCollider* GetSeaBounds() const { return sea.Box(); }
  bool IsWorldPointInsideSeaBounds(Vec2 world) const { return sea.Contains(world); }

  // On the server: put clients right.
  void ForcePositionSync();
  void ServerSendCurrentRouteResync() { ServerSendCurrentRouteResyncTo(nullptr); }
  // Without a target, to all observers.
  void ServerSendCurrentRouteResyncTo(Connection* target);
  void ServerForceOwnerHardResync();

  // On the owner's client: asks the server to sail there.
  void OrderMove(Vec2 target) { replay.helm.Order(target); }
  uint32_t OrdersSent() const { return replay.helm.OrdersSent(); }
  void ClientApplyTeleportEpoch(uint32_t epoch);

  // On a client: the next word of the server puts the ship right at once.
  void MarkAnyClientHardResyncPending();
  void MarkHardResyncPending();    // if it is the own ship
  void RequestResyncFromServer();  // if it is the own ship
  void SetTeleportGrace(float seconds) { replay.SetGrace(seconds); }

  bool IsMovingForVisual() const override;
  Vec2 MoveDirForVisual() const override;

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;
  void OnServerStart() override;
  void OnClientStart() override;
  void OnLocalPlayerStart() override;
  void WriteSpawnPayload(Writer& out) override;
  void ReadSpawnPayload(Reader& in) override;

 private:
  friend class HelmLink;
  friend class OwnerWatch;
  friend class ShipHelm;
  friend class ShipReplay;
  friend class ShipVoyage;

  float CellsPerSecond() const;
  SailingPace Pace() const;
  Cell CurrentCell() const;
  void Place(Vec2 position);
  void SetHeading(Vec2 heading);

  void OnNetMoveDirChanged(const Vec2& before, const Vec2& now);
  void OnTeleportSeen(const uint32_t& before, const uint32_t& now);
  void OnOwnerOrder(Vec2 target, uint32_t number, uint32_t epoch);
  void OnResyncRequest(Connection& client);
  void OnReport(Vec3 drawnAt, double time) { watch.OnReport(drawnAt.XY(), time); }
  void OnStopCall(Vec3 finalPos, std::string reason, int version);
  void OnTargetAck(uint32_t number, bool accepted, int cellX, int cellY);
  void OnHardResync();
  void OnReconcile(Vec3 position, uint32_t number);

  // An order's target, its number and the epoch that the owner knows.
  Command<Vec2, uint32_t, uint32_t> CmdSetTarget{this, &ShipRouteMove::OnOwnerOrder,
                                                 Channel::Unreliable};
  Command<> CmdRequestResync{this, &ShipRouteMove::OnResyncRequest, NetCall::OwnerAnyTime};
  Command<Vec3, double> CmdReportClientVisualState{this, &ShipRouteMove::OnReport,
                                                   Channel::Unreliable};
  ToObservers<Vec3, std::string, int> RpcStopMove{this, &ShipRouteMove::OnStopCall};
  ToClient<uint32_t, bool, int, int> TargetAck{this, &ShipRouteMove::OnTargetAck,
                                               Channel::Unreliable};
  ToClient<> TargetPrepareHardResync{this, &ShipRouteMove::OnHardResync};
  ToClient<Vec3, uint32_t> TargetReconcile{this, &ShipRouteMove::OnReconcile, Channel::Unreliable};

  Ref<Grid> grid;
  SeaArea sea;
  float zBota = 0;  // the plane on which ships stand
  float speedMinimum = 0.01f;
  float fastestPace = 0;
  float ownerReconcileSnapDistance = 3;
  Vec2 lastFacing;  // of a ship that rests
  Cooldown resync;

  ShipHelm helm{*this};
  ShipVoyage voyage{*this};
  OwnerWatch watch{*this};
  ShipReplay replay{*this};
};
