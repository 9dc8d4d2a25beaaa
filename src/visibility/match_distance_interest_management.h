#pragma once
#include <unordered_map>
#include <vector>

#include "engine/cooldown.h"
#include "engine/vector.h"
#include "net/interest.h"

// Shows players the objects of their map that are near their ship. Who sees an object is worked out
// anew when it moves on, when it changes the map, and for every object once per `rebuildInterval`.
class MatchDistanceInterestManagement : public InterestManager {
 public:
  int visRange = 11;                    // how far players see, in world units
  int preloadRangeExtra = 2;            // objects appear this much before they are in sight
  bool useCustomObserverRange = false;  // ships may have a range of their own,
  int customObserverRangeHardCap = 24;  // up to this
  bool useEllipticalVision = true;      // less far up and down than sideways
  float visionYRatio = 0.72f;

  float rebuildInterval = 1;  // seconds; if 0, the next counts
  float roundRobinPeriodSeconds = 1;
  float lateUpdateBudgetMs = 1.5f;
  bool periodicRebuildEnabled = true;
  int periodicRebuildBudgetPerFrame = 24;  // 24 stand for 1.5 ms
  float movedRebuildCooldown = 0.2f;       // seconds between two rebuilds of one moving object
  float movedRebuildCellSize = 3;          // it has moved on when it enters another such cell

  // Whoever moves an object on the server says so now and then, whatever decides who sees it.
  static void NotifyIdentityMoved(NetIdentity& identity);

  int GetVisRange(const NetIdentity& player) const;
  int GetNetworkRange(const NetIdentity& player) const;  // the same and what is preloaded
  bool IsInsideVision(Vec3 observer, Vec3 target, float range) const;

  void Fields(FieldVisitor& field) override;
  bool MayObserve(const NetIdentity& identity, const Connection& connection) override;
  void Rebuild(NetIdentity& identity, ObserverSet& observers) override;
  void OnSpawned(NetIdentity& identity) override;
  void OnRemoved(NetIdentity& identity) override;
  void OnGroupChanged(NetIdentity& identity, const Guid& before) override;
  void OnReset() override;
  void OnLateUpdate() override;

 private:
  struct Entry {
    NetIdentity* identity;
    Cell cell;  // when it last moved on
    Cooldown moved;
    size_t place = 0;  // among the tracked ones
  };
  struct Lookout {  // what a rebuild needs to know of a player, side by side in memory
    NetIdentity* player;
    Connection* connection = nullptr;
    Vec3 position;
    float range = 0;
  };
  void Refresh(std::vector<Lookout>& players) const;
  Cell MovedCell(const NetIdentity& identity) const;
  void OnMoved(NetIdentity& identity);
  void Join(Entry& entry);
  void Leave(Entry& entry, const Guid& group);
  void Sweep();

  std::unordered_map<uint32_t, Entry> entries;              // all spawned objects, by net id
  std::vector<Entry*> tracked;                              // those in a group
  size_t cursor = 0;                                        // the next of them to be looked after
  std::unordered_map<Guid, std::vector<Lookout>> lookouts;  // by group
  bool areLookoutsFresh = false;                            // while nobody moves
};
