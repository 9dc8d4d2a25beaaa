#pragma once
#include "engine/component.h"
#include "engine/draw/sprite.h"

// The two rings around a ship or animal: one shows that the player selected it, the other that
// there is a fight with it. Showing one doesn't hide the other.
class NpcSelectionRing : public Component {
 public:
  Sprite selectRingSprite, attackRingSprite;
  Vec3 ringScale{1.2f, 1.2f, 1};
  void ForceInit() {}  // after a change of these

  void ShowSelectRing() {}
  void HideSelectRing() {}
  void ShowAttackRing() {}
  void HideAttackRing() {}
  void HideAll() {}
};
