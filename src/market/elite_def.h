#pragma once
#include <string>
#include <vector>

class FieldVisitor;
class Sprite;

// A ship that a player can own. Stat ships give their hit points, cannons, damage and speed to who
// sails them; a design is only a look. The game knows one list of them, which the player template
// sets (PlayerElite::eliteDefs).
struct EliteDef {
  // Levels with a meaning of their own, beside the regular 1 to 10.
  static constexpr int MaxEliteLevel = 10, RatPackLevel = 55, RaidMapDesignLevel = 66,
                       GhostShipLevel = 97, DesignAdminLevel = 98, NewPlayerLevel = 99;
  // The speeds of two ships, whatever the list says.
  static constexpr float NewPlayerSpeed = 0.875f, RatPackSpeed = 17 / 18.f;

  int eliteLevel = 0;
  std::string displayName;
  int goldCost = 0, pearlsCost = 0, elitePointsCost = 0;  // 0: not to be had for that
  int totalHp = 0;
  int cannonCapacity = 75;
  float attackDamagePercent = 0;
  float speedMultiplier = 1;
  std::string spritePath;  // of the icon

  bool IsDesignOnly() const;
  Sprite LoadSprite() const;  // the icon, or none

  static const std::vector<EliteDef>& GetAll();
  static const EliteDef* Get(int level);  // or none
  // Replaces the list. Special ships that it lacks are added.
  static void SetRegistry(std::vector<EliteDef> defs);
  static int GetElitePointsCost(int eliteLevel);

  void Fields(FieldVisitor& field);
  bool operator==(const EliteDef&) const = default;
};
