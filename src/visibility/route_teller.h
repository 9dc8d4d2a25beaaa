#pragma once

class Connection;

// What sails along a route that clients replay by themselves: the component that moves a ship. Who
// may have lost its track is told the route again.
class RouteTeller {
 public:
  virtual bool IsUnderWay() const = 0;
  virtual void RepeatRoute(Connection* receiver) = 0;  // none: to all who see the ship

 protected:
  ~RouteTeller() = default;
};
