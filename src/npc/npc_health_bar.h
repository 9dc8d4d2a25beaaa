#pragma once
#include "client/view/world_health_bar.h"

// The bar under a computer ship or sea animal. An admiral's lies on an ornament.
class NpcHealthBar : public WorldHealthBar {
 public:
  HitPoints ReadHitPoints() const override;

 protected:
  Sprite Ornament() const override;
};
