#pragma once
#include "world/position_history.h"

class FieldVisitor;
class ShipRouteMove;

// Keeps the picture that a ship's owner has of it close to the truth. The owner reports where its
// client draws the ship; the server compares that with where the ship was at that moment. It tells
// the owner to sail a little faster or slower, or puts it right at once when it is too far off.
class OwnerWatch {
 public:
  explicit OwnerWatch(ShipRouteMove& ship) : ship(ship) {}
  void Fields(FieldVisitor& field);

  void Tick();
  void OnReport(Vec2 drawnAt, double reportTime);
  void OnTeleported();
  void PutRight();  // at once, with everything around the ship

 private:
  // How far the report may be off the truth, in the world.
  float Tolerance(double reportAge) const;
  void PutRightSometimes();

  ShipRouteMove& ship;
  PositionHistory history;

  float tolerance = 0.35f;
  float secondsBetweenCorrections = 0.75f, reconcileInterval = 1.5f;

  double ignoreReportsUntil = 0, nextCorrection = 0, nextReconcile = 0;
  uint32_t reconciles = 0;
};
