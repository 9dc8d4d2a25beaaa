/*
 * Adds ranges and rebuild settings with their defaults to the interest manager; word of a moved
 * identity changes nothing here.
 */
#pragma once
#include "net/interest.h"

// Shows players what is near their ships.
class MatchDistanceInterestManagement : public InterestManager {
 public:
  int visRange = 11;
  int preloadRangeExtra = 2;
  bool useCustomObserverRange = false;
  float rebuildInterval = 1;
  bool periodicRebuildEnabled = true;
  int periodicRebuildBudgetPerFrame = 24;

  void NotifyIdentityMoved(NetIdentity&) {}
};
