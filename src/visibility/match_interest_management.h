#pragma once
#include "net/interest.h"

// Shows players every object of their map, however far away.
class MatchInterestManagement : public InterestManager {
 public:
  bool MayObserve(const NetIdentity& identity, const Connection& connection) override;
  void OnGroupChanged(NetIdentity& identity, const Guid& before) override;
  void OnRemoved(NetIdentity& identity) override;
  void OnLateUpdate() override;
};
