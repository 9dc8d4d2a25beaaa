#pragma once
#include <string_view>
#include <vector>

#include "engine/draw/sprite.h"
#include "net/net_call.h"
#include "net/synced.h"

class Particles;

// The speed stone makes a ship faster for some seconds. The boost begins a moment after the order
// and leaves a trail that everybody near sees.
class SpeedBoostAbility : public NetComponent {
 public:
  static constexpr std::string_view speedStoneId = "speed_stone";
  static bool IsSpeedStone(std::string_view itemId) { return itemId == speedStoneId; }

  Synced<bool> isBoostActive{this, false, &SpeedBoostAbility::OnBoostChanged};
  float speedBoostMultiplier = 0.4f;                 // added to the speed: 0.4 = 40 % faster
  float boostDuration = 4.5f, cooldownDuration = 8;  // seconds; the wait counts from the order
  Synced<double> boostEndTime{this}, cooldownEndTime{this};  // on the server's clock

  // Seconds, on both sides.
  float GetBoostTimeRemaining() const;
  float GetCooldownRemaining() const;

  // On the server.
  void Activate();  // if the ship has a stone and the wait is over
  void RunBoost();  // until its end time

  // On the owner's client.
  void TryActivateBoost();
  void ClearAllTrailParticles();

  void Fields(FieldVisitor& field) override;
  void OnClientStart() override;
  void OnLocalPlayerStart() override;

 private:
  void SetBoost(bool isActive);
  void OnBoostChanged(const bool& before, const bool& now);

  Command<> CmdActivateBoost{this, &SpeedBoostAbility::Activate};

  float boostActivationLeadTime = 0.2f;
  std::vector<Sprite> effectFrames;  // of the trail
  Ref<Particles> trail;
};
