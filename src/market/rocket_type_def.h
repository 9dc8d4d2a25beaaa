#pragma once
#include <string>
#include <string_view>
#include <vector>

// A kind of rocket; Elmo's Fire is one. They all stand in one table.
struct RocketTypeDef {
  std::string rocketId, displayName;
  int damage;
  float range, cooldown;  // world units, seconds
  int goldCost, pearlsCost;
  std::string iconSpritePath;

  static const std::vector<RocketTypeDef>& Registry();
  static const RocketTypeDef* Find(std::string_view rocketId);  // none for an unknown one
  // What an unknown rocket has: damage 0, range 7, cooldown 8.
  static int GetDamage(std::string_view rocketId);
  static float GetRange(std::string_view rocketId);
  static float GetCooldown(std::string_view rocketId);
};
