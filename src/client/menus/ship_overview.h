#pragma once
#include <string>
#include <tuple>

#include "engine/component.h"

class NetIdentity;

// The first page of the ship menu: who the captain is, and what he sails.
class ShipOverview : public Component {
 public:
  void OnUpdate() override;

 private:
  void Show(const NetIdentity& player) const;

  // Name, first day, account, medal, level, experience, elite points, ships, speed.
  std::tuple<std::string, std::string, int, int, int, int, int, int, int, float, float> shown;
};
