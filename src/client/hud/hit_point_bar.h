#pragma once
#include "client/hud/fill_bar.h"
#include "engine/ui/text.h"

class PlayerHealth;

// The own ship's hit points in the HUD, and a blinking hint on the repair button while some are
// missing. It belongs to the ship.
class HitPointBar : public Component {
 public:
  void OnUpdate() override;

 private:
  void ShowHint(const PlayerHealth& health);

  Ref<Text> text;
  Ref<FillBar> bar;
  Ref<Object> hint;
  double damagedSince = 0;
};
