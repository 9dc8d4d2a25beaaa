#pragma once
#include "engine/grid.h"
#include "net/net_call.h"
#include "net/record.h"
#include "net/synced.h"
#include "protocol/ship_route_update_message.h"
#include "world/sailing_route.h"
#include "world/sea_area.h"
#include "world/visible_course.h"

// Where a computer ship is at a moment, and where it goes from there.
struct NpcCourse {
  Vec2 place, heading;  // the heading has length 1, or none
  Cell left;
  PackedRoute route;  // empty: the ship rests
  float secondsToNextCell = 0, cellsPerSecond = 0;
  double time = 0;  // on the server's clock
};

// How a computer ship sails. The server plans a way and sails it. Clients hear of each new course
// and sail the same one by themselves, so that a ship under way costs next to nothing to watch.
class NpcRouteMove : public NetComponent, public VisibleCourse {
 public:
  Synced<float> fieldsPerSecond{this, 5.5f};  // cells a second
  Synced<float> speedMultiplier{this, 1};

  // On the server. A target on land stands for the nearest water; one that is too far away is
  // ignored.
  void ServerSetTarget(Vec2 worldTarget);
  void ServerStopImmediate();
  void ServerReturnHome();  // to where it appeared
  void ServerTickMovement(float seconds);
  // The sea in which it sails; if nobody sets one, that of its map.
  void SetSeaBounds(BoxCollider* newBounds);
  BoxCollider* GetSeaBounds() const { return sea.Box(); }

  // On a client.
  void ClientStopImmediate();    // until the server's next word
  void MarkHardResyncPending();  // after a freeze: the ship is at once where it belongs

  bool IsMovingForVisual() const override { return route.IsUnderWay(); }
  Vec2 MoveDirForVisual() const override { return heading; }

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;
  void OnServerStart() override;
  void WriteSpawnPayload(Writer& out) override;
  void ReadSpawnPayload(Reader& in) override;

 private:
  float CellsPerSecond() const;
  NpcCourse Course() const;
  void Place(Vec2 position);
  bool Sail(float seconds);  // whether it has reached another cell
  void Stop();

  void OnCourse(NpcCourse course);
  ToObservers<NpcCourse> RpcSetRoute{this, &NpcRouteMove::OnCourse};

  Ref<Grid> grid;
  SeaArea sea;
  int maxRouteSteps = 400;
  Vec2 home;

  SailingRoute route;
  float pace = 1;  // cells a second, as clients know it
  Vec2 place, heading;

  // On a client: the ship is shown beside its place after a change of course, and closes in.
  Vec2 drift;
  double sailedUntil = 0;
};
