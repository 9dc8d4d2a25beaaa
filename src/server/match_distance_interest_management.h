#pragma once
#include "net/interest.h"

// Shows players what is near their ships.
class MatchDistanceInterestManagement : public InterestManager {
 public:
  void NotifyIdentityMoved(NetIdentity&) {}
};
