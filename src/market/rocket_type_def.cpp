/*
 * Holds the rocket kinds in one table and looks them up by id; the getters go through Find and
 * fall back to fixed values for unknown ids.
 */
#include "market/rocket_type_def.h"

const std::vector<RocketTypeDef>& RocketTypeDef::Registry() {
  // Built on the first call and constant from then on, so pointers from Find stay valid.
  static const std::vector<RocketTypeDef> registry{
      {"rocket_basic", "Rocket", 5000, 7, 8, 0, 400, "RocketIcons/basic"},
      {"rocket_elmo", "Elmo's Fire", 0, 5, 8, 0, 350, "RocketIcons/elmo"},
  };
  return registry;
}

const RocketTypeDef* RocketTypeDef::Find(std::string_view rocketId) {
  for (const auto& rocket : Registry())
    if (rocket.rocketId == rocketId) return &rocket;
  return nullptr;
}

int RocketTypeDef::GetDamage(std::string_view rocketId) {
  const auto* rocket = Find(rocketId);
  return rocket ? rocket->damage : 0;
}
float RocketTypeDef::GetRange(std::string_view rocketId) {
  const auto* rocket = Find(rocketId);
  return rocket ? rocket->range : 7;
}
float RocketTypeDef::GetCooldown(std::string_view rocketId) {
  const auto* rocket = Find(rocketId);
  return rocket ? rocket->cooldown : 8;
}
