#pragma once
#include <string>

#include "engine/component.h"
#include "engine/cooldown.h"
#include "engine/vector.h"

class BotManager;
class ShipRouteMove;

// Steers a bot: it cruises around its home, hunts the nearest player until its guns reach, and
// flees when it is badly damaged.
class BotAIController : public Component {
 public:
  enum class State { Patrol, Chase, Attack, Retreat };

  void Init(BotManager& manager, const std::string& mapId);
  void AITick();
  void ClearTarget() { target = nullptr; }

  void Fields(FieldVisitor& field) override;

 private:
  void Patrol();
  void Chase();
  void Attack();
  void Retreat();

  void AcquireTargetIfDue();
  bool IsPrey(const ShipRouteMove& ship) const;
  float DistanceTo(const ShipRouteMove& ship) const;
  bool IsInReach() const;
  void TryUseSpeedBoost();
  void Fire();
  float HpFraction() const;

  float aggroRange = 18;  // world units
  float retreatHpPct = 0.2f;
  float patrolRadius = 25;
  float retargetInterval = 1.5f;
  float minAttackReload = 1.5f;
  float speedBoostCooldown = 9;

  Ref<BotManager> manager;
  std::string mapId;
  State state = State::Patrol;
  Vec2 home;
  Ref<ShipRouteMove> ship, target;
  Cooldown retarget, cruise, boost, reload;
};
