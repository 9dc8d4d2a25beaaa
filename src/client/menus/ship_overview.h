#pragma once
#include <string>
#include <tuple>

#include "engine/component.h"
#include "engine/draw/sprite.h"

class NetIdentity;

// The first page of the ship menu: who the captain is, and what he sails.
class ShipOverview : public Component {
 public:
  static Sprite PortraitOf(int eliteLevel);

  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Show(const NetIdentity& player) const;

  // Name, first day, account, medal, level, experience, elite points, ships, speed.
  std::tuple<std::string, std::string, int, int, int, int, int, int, int, float, float> shown;
  // The medal of the battle points, which badges are to be seen, rank and points.
  std::tuple<int, bool, bool, int, int64_t> shownHonours;
};
