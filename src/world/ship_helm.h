#pragma once
#include <optional>

#include "engine/vector.h"

class FieldVisitor;
class ShipRouteMove;

// Takes orders to a ship on the server and turns them into routes: the clicks of its owner, and
// what the server itself wants.
class ShipHelm {
 public:
  explicit ShipHelm(ShipRouteMove& ship) : ship(ship) {}
  void Fields(FieldVisitor& field);

  // The owner repeats an order until the answer has come: it counts once.
  void OnOwnerOrder(Vec2 target, uint32_t number);
  // As after a click: false when the ship may not move, the player clicks too often or no way leads
  // there.
  bool Obey(Vec2 target);
  bool SailTo(Vec2 target);
  bool Park(int cells, int maxSearchRadius);
  bool IsLocked() const;  // sunk, or in the death zone

  void TakeWaitingTarget(Cell reached);  // at the centre of a cell
  void ForgetWaitingTarget() { waitingTarget.reset(); }

 private:
  bool MayOrder();
  bool SailTo(Cell from, Cell target);

  ShipRouteMove& ship;

  float ordersPerSecond = 5;  // 0 = no limit
  bool disconnectOnExtremeSpam = false;
  int spamStrikeLimit = 60;
  bool turnsAtCellsOnly = false;

  double windowStart = 0;
  int ordersInWindow = 0, spamStrikes = 0;
  uint32_t lastOrder = 0;
  bool isAccepted = false;            // the last order
  std::optional<Cell> waitingTarget;  // until the ship reaches the next cell
};
