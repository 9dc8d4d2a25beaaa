#pragma once
#include <functional>

#include "engine/component.h"
#include "net/transport.h"

class Connection;

// Lets a player leave the sea or his map only after some seconds in which the ship lies still and
// keeps out of fights. One that is under way sails a little aside first. A player has one countdown
// at a time: the next one, whatever it is for, breaks it off. One player leaves in a frame.
class CalmCountdown {
 public:
  explicit CalmCountdown(Component& owner) : owner(owner) {}

  int seconds = 10;
  bool parksMovingShip = true;
  int parkingCells = 1, parkingSearchRadius = 4;
  float parkingMaxWait = 1.25f;  // seconds

  static constexpr int brokenOff = -1;
  using Tell = std::function<void(Connection&, int secondsLeft)>;  // or `brokenOff`
  using Leave = std::function<void(Connection&)>;

  void Begin(Connection& client, Tell tell, Leave leave);
  bool IsRunning(const Connection& client) const;
  bool Stop(const Connection& client);  // false if there was none

 private:
  Routine Run(Ref<Connection> client, Tell tell, Leave leave, bool isParking);

  Component& owner;
  uint64_t lastLeaveFrame = 0;
};
