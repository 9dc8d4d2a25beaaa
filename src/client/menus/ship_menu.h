#pragma once
#include "engine/component.h"

// The captain's cabin: the window that shows what is mounted on the ship and what that is worth.
class ShipMenu : public Component {
 public:
  void ToggleMenu();

  void OnUpdate() override;

 private:
  struct Values {
    int cannons, mostCannons, sails;
    float hit, range, crit, critMultiplier, reload, sailBonus, speed;
    bool operator==(const Values&) const = default;
  };
  void Show(const Values& values) const;

  Values shown{.cannons = -1};
};
