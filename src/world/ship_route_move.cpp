/*
 * Joins the server's and the client's half of one sailing ship and passes each call to the part
 * that carries it out. On the server an order runs through helm into voyage, which moves the
 * object and sets the synced fields. On a client the server's messages and calls end in replay,
 * which moves the ship that is drawn. Calls meant for one side check it first and otherwise do
 * nothing. A teleport raises teleportEpoch, which is how late orders are told from new ones, and
 * lastFacing keeps the heading that netMoveDir loses at a stop.
 */
#include "world/ship_route_move.h"

#include <algorithm>

#include "client/view/client_freeze_detector.h"
#include "client/view/local_ship_click_input.h"
#include "combat/entity_fade_effect.h"
#include "engine/draw/visual.h"
#include "engine/fields.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "protocol/ship_route_update_message.h"
#include "world/navigation_grid.h"
#include "world/npc_route_move.h"
#include "world/sail_control.h"

static const Registered<ShipRouteMove> registered;
static constexpr int firstLabelOrder = 97, lastLabelOrder = 102;  // health bar, name, medals
static constexpr int ownLabelsRaised = 200;                       // above all others and the fog
// Clients wait twice as long between two requests. Those that arrive together have one answer.
static constexpr double pauseBetweenResyncs = 0.1;

void ShipRouteMove::Fields(FieldVisitor& field) {
  field("fieldsPerSecond", fieldsPerSecond);
  field("speedMultiplier", speedMultiplier);
  field("speedMinimum", speedMinimum);
  field("grid", grid);
  field("zBota", zBota);
  field("seaBoundsTolerance", sea.tolerance);
  field("ownerReconcileSnapDistance", ownerReconcileSnapDistance);
  helm.Fields(field);
  voyage.Fields(field);
  watch.Fields(field);
  replay.Fields(field);
}

void ShipRouteMove::OnCreate() {
  // A grid set through Fields wins over the first one found. Pace and CurrentCell use it without a
  // check, so it has to be there before the ship sails.
  if (!grid) grid = GetWorld().FindFirst<Grid>();
}

void ShipRouteMove::OnUpdate() {
  // Routes reach a ship by its net id, so without one there is nothing to sail or replay yet.
  if (!NetId()) return;
  const auto seconds = float(GetWorld().deltaTime);
  if (IsServerActive()) {
    // Sampled before the ship moves, so a boost that ends between two calls of TakeFastestPace
    // still counts.
    fastestPace = std::max(fastestPace, CellsPerSecond());
    voyage.Tick(seconds);
    watch.Tick();
  } else {
    if (IsLocalPlayer()) replay.helm.Tick(seconds);
    replay.Tick(seconds);
  }
}

float ShipRouteMove::CellsPerSecond() const {
  // With the defaults this is 4.4595 cells a second. A multiplier of 0 counts as 0.01 and gives
  // about 0.045, and a negative fieldsPerSecond gives 0.
  return std::max(fieldsPerSecond * std::max(speedMultiplier.Get(), 0.01f), 0.f);
}
SailingPace ShipRouteMove::Pace() const {
  // The pace stays above zero even if CellsPerSecond is 0: speedMinimum then decides, and 0.001 is
  // the floor below that.
  return {*grid, std::max({CellsPerSecond(), speedMinimum, 0.001f})};
}
// The next maximum starts from the present pace, not from 0, so a second call in the same frame
// still gets a usable value.
float ShipRouteMove::TakeFastestPace() { return std::exchange(fastestPace, CellsPerSecond()); }
Cell ShipRouteMove::CurrentCell() const { return grid->At(GetObject().Position().XY()); }
void ShipRouteMove::Place(Vec2 position) { GetObject().SetPosition(Vec3(position, zBota)); }
void ShipRouteMove::SetHeading(Vec2 heading) { netMoveDir = lastFacing = heading; }
void ShipRouteMove::OnNetMoveDirChanged(const Vec2&, const Vec2& now) {
  // A stop clears netMoveDir. Skipping that value lets a resting ship keep the heading it had
  // last.
  if (now != Vec2()) lastFacing = now;
}

void ShipRouteMove::OnTeleportSeen(const uint32_t&, const uint32_t&) {
  if (IsLocalPlayer()) return;  // the owner is told in another way
  // ForceTeleportSnap writes syncPos on the server before it raises the epoch, and this relies on
  // that order.
  Place(syncPos->XY());
  replay.Reset();
}

bool ShipRouteMove::IsMovingForVisual() const {
  return IsServerActive() ? netMoving : replay.IsRunning();
}
Vec2 ShipRouteMove::MoveDirForVisual() const {
  // The server runs no replay of its own, so there the answer is lastFacing, which SetHeading
  // keeps up to date.
  return replay.IsRunning() ? replay.Heading() : lastFacing;
}

void ShipRouteMove::SetSeaBounds(BoxCollider* newBounds) {
  sea.SetBox(newBounds);
  if (IsServerActive()) ServerNavigationGrid::GetOrBuild(grid.Get(), newBounds);
}

void ShipRouteMove::ForceStopAllMovement() {
  if (IsServerActive()) {
    // A resting ship sends no stop call to its observers, but its position is synced in either
    // case.
    if (netMoving) StopMove_Server("force-stop-all");
    ForcePositionSync();
  } else {
    replay.Reset();
    replay.SetGrace(0.07f);
  }
}

void ShipRouteMove::ForceTeleportSnap(Vec3 authoritativePos, float graceSeconds) {
  Place(authoritativePos.XY());
  // Has to follow Place, as it copies the object's position into syncPos, and to precede the new
  // epoch, at which clients read syncPos.
  ForceStopAllMovement();
  if (IsServerActive()) {
    teleportEpoch += 1;
    watch.OnTeleported();
  } else {
    replay.Rest(graceSeconds);
    replay.SetGrace(std::max(graceSeconds, 0.05f));
  }
}

void ShipRouteMove::EnsureServerPathWarmup(Component& host, Grid* grid, BoxCollider* sea) {
  // The callback runs in a later frame, so it holds Refs and not the bare pointers.
  host.After(0, [grid = Ref<Grid>(grid), sea = Ref<BoxCollider>(sea)] {
    ServerNavigationGrid::GetOrBuild(grid.Get(), sea.Get());
  });
}

void ShipRouteMove::OnServerStart() {
  // A ship starts in the middle of its cell, wherever the scene has put it, and syncPos must then
  // take the corrected place.
  Place(grid->Center(CurrentCell()));
  ForcePositionSync();
}

void ShipRouteMove::ServerSetTarget(Vec2 worldTarget) {
  if (!ServerOnly()) return;
  // A locked helm takes no target, and a ship that is still under way is stopped as well.
  if (!helm.IsLocked())
    helm.SailTo(worldTarget);
  else if (netMoving)
    StopMove_Server("dead-or-nimba-server-target");
}

void ShipRouteMove::StopMove_Server(std::string_view reason) {
  if (!ServerOnly()) return;
  // voyage.Stop doesn't touch the waiting target. If it stayed, a later voyage could take it up at
  // the first cell it reaches.
  helm.ForgetWaitingTarget();
  voyage.Stop(reason);
}

bool ShipRouteMove::ServerTryStartParkingMove(int cells, int maxSearchRadius) {
  return ServerOnly() && helm.Park(cells, maxSearchRadius);
}

void ShipRouteMove::ApplySailSpeedBonus(float sailMultiplier) {
  if (!ServerOnly()) return;
  // With a SailControl on the ship the argument is ignored and that component is asked to apply
  // the multiplier.
  if (auto* sails = Get<SailControl>())
    sails->ApplySpeedMultiplier();
  else
    speedMultiplier = std::max(sailMultiplier, 0.01f);
}

void ShipRouteMove::OnOwnerOrder(Vec2 target, uint32_t number, uint32_t epoch) {
  // An order sent under epoch 4 that arrives when the ship is at 5 was meant for the old place and
  // is dropped.
  if (epoch == teleportEpoch) helm.OnOwnerOrder(target, number);
}

void ShipRouteMove::ServerOrderMove(Vec2 offset) {
  if (ServerOnly()) helm.Obey(GetObject().Position().XY() + offset);
}

void ShipRouteMove::ForcePositionSync() {
  // Writes at once, past the one second pause that the voyage keeps between two updates.
  if (ServerOnly()) syncPos = GetObject().Position();
}

void ShipRouteMove::ServerSendCurrentRouteResyncTo(Connection* target) {
  if (!ServerOnly()) return;
  // A resting ship answers with a stop, so that a client still replaying an old route learns that
  // it is over.
  if (netMoving)
    voyage.SendRoute(PackedRoute::maxCells, target);
  else
    voyage.SendStop("resync-idle", target);
}

void ShipRouteMove::OnResyncRequest(Connection& client) {
  if (resync.TryBegin(pauseBetweenResyncs)) ServerSendCurrentRouteResyncTo(&client);
}

void ShipRouteMove::ServerForceOwnerHardResync() {
  if (ServerOnly()) watch.PutRight();
}

// ReadSpawnPayload reads the same values in the same order, so the two must change together. For a
// resting ship the payload ends after the flag.
void ShipRouteMove::WriteSpawnPayload(Writer& out) {
  // syncPos may be a second old while the ship sails, and a newcomer should not start from that.
  ForcePositionSync();
  WriteIdentity(out);
  out.Write(lastFacing);
  out.Write(GetObject().Position());
  out.Write(netMoving.Get());
  if (!netMoving) return;
  const SailingRoute& route = voyage.Route();
  out.Write(route.LeftCell());
  out.Write(PackedRoute(route.Ahead()));
  out.Write(route.StepTime());
  // Sent as seconds into the step: 0.4 of a step of 0.5 s is written as 0.2, and the reader
  // divides it by the step time again.
  out.Write(route.StepTime() * route.Progress());
  out.Write(NetworkTime());
}

void ShipRouteMove::ReadSpawnPayload(Reader& in) {
  ReadIdentity(in);
  // The payload may end after the identity, the heading or the position. What has been read by
  // then stays in force and no replay starts.
  if (in.BytesLeft()) in.Read(lastFacing);
  if (!in.BytesLeft()) return;
  const auto position = in.Read<Vec3>();
  Place(position.XY());
  if (!in.BytesLeft() || !in.Read<bool>() || !in.BytesLeft()) return;
  ShipRouteUpdateMessage route{.serverPos = position.XY()};
  in.Read(route.fromCell);
  in.Read(route.route);
  in.Read(route.stepTime);
  route.progressT = std::clamp(in.Read<float>() / route.stepTime, 0.f, 1.f);
  in.Read(route.serverTime);
  // Goes straight to this ship's replay, so the message needs no netId.
  replay.StartAtServer(route);
}

void ShipRouteMove::OnClientStart() {
  // The handler captures nothing and looks the ship up by the message's id, so it doesn't depend
  // on the ship that registered it. A route for an id that isn't spawned here is dropped.
  NetClient::Current().Handle<ShipRouteUpdateMessage>([](ShipRouteUpdateMessage& message) {
    NetIdentity* identity = FindSpawned(message.netId);
    if (auto* ship = identity ? identity->Get<ShipRouteMove>() : nullptr)
      ship->replay.OnRoute(message);
  });
  // OnHardResync marks only the ships that exist when it runs. One that appears while the window
  // is open has to mark itself.
  if (ClientFreezeDetector::IsWorldHardResyncWindowActive()) MarkAnyClientHardResyncPending();
  if (!IsLocalPlayer()) GetObject().GetOrAdd<EntityFadeEffect>().StartFadeIn();
}

void ShipRouteMove::OnLocalPlayerStart() {
  CmdRequestResync();
  GetWorld().focusChanged.Add(*this, [this](bool hasFocus) {
    if (hasFocus) RequestResyncFromServer();
  });
  // Order 97 becomes 297 and 102 becomes 302. Both then lie outside the range, so a second pass
  // would not raise them again.
  After(0, [this] {
    for (auto* part : GetObject().GetAllBelow<Visual>(true))
      if (part->Order() >= firstLabelOrder && part->Order() <= lastLabelOrder)
        part->SetOrder(part->Order() + ownLabelsRaised);
  });
}

void ShipRouteMove::ClientApplyTeleportEpoch(uint32_t epoch) {
  if (!IsServerActive()) teleportEpoch = epoch;
}
void ShipRouteMove::MarkAnyClientHardResyncPending() {
  if (!IsServerActive()) replay.ExpectResync();
}
void ShipRouteMove::MarkHardResyncPending() {
  if (IsLocalPlayer()) replay.ExpectResync();
}
void ShipRouteMove::RequestResyncFromServer() {
  if (IsLocalPlayer()) replay.helm.AskForEverything();
}

void ShipRouteMove::OnStopCall(Vec3 finalPos, std::string reason, int version) {
  replay.OnStopCall(finalPos.XY(), reason, version);
}
void ShipRouteMove::OnTargetAck(uint32_t number, bool accepted, int cellX, int cellY) {
  replay.helm.OnAnswer(number, accepted, {cellX, cellY});
}
void ShipRouteMove::OnReconcile(Vec3 position, uint32_t number) {
  replay.OnReconcile(position.XY(), number);
}
// Called for the owner alone, yet it marks the ships of all players and NPCs in this client's
// world, not just its own.
void ShipRouteMove::OnHardResync() {
  GetWorld().ForEach<ShipRouteMove>([](auto& ship) { ship.MarkAnyClientHardResyncPending(); });
  GetWorld().ForEach<NpcRouteMove>([](auto& ship) { ship.MarkHardResyncPending(); });
  if (auto* clicks = Get<LocalShipClickInput>()) clicks->ResetLocalSendStateAfterResync();
}
