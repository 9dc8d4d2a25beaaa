#pragma once
#include <string_view>

#include "engine/draw/sprite.h"
#include "net/synced.h"

// The speed stone makes a ship faster for some seconds.
class SpeedBoostAbility : public NetComponent {
 public:
  static SpeedBoostAbility* LocalInstance() { return nullptr; }  // the own ship's
  static bool IsSpeedStone(std::string_view itemId) { return itemId == "speed_stone"; }

  Synced<bool> isBoostActive{this};
  float speedBoostMultiplier = 0.4f;  // added to the speed: 0.4 = 40 % faster
  float boostDuration = 4.5f;         // seconds
  Sprite speedIcon;

  float GetBoostTimeRemaining() const { return 0; }
  void ClearAllTrailParticles() {}

  // The stone on the hotbar. It gets there by being dragged from the box of the specials.
  void ActivateBoostFromHotbar() {}
  void MoveUIToHotbarSlot(Object& /*slot*/) {}  // which shows how long it has to wait
  void MoveUIBackToKutibosh() {}                // the box
  static bool IsDragging() { return false; }
  static std::string GetDraggingItemId() { return {}; }
};
