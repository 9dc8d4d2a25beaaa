#pragma once
#include "client/view/world_health_bar.h"

// The bar under a player's ship.
class PlayerWorldHealthBar : public WorldHealthBar {
 public:
  HitPoints ReadHitPoints() const override;
};
