#pragma once
#include "client/hud/fill_bar.h"
#include "engine/ui/text.h"

// The own player's gold, pearls and experience, with a bar that fills up to the trial of the
// player's level.
class PlayerCurrencyUI : public Component {
 public:
  void Fields(FieldVisitor& field) override;
  void OnUpdate() override;

 private:
  Ref<Text> goldText, pearlsText, expText;
  Ref<FillBar> expBar;
};
