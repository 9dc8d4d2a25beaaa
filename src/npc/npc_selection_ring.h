#pragma once
#include "engine/component.h"
#include "engine/draw/sprite.h"

class SpriteRenderer;

// The two rings around a ship or animal: one shows that the player selected it, the other that
// there is a fight with it. Showing one doesn't hide the other.
class NpcSelectionRing : public Component {
 public:
  Sprite selectRingSprite, attackRingSprite;
  Vec3 ringOffset, ringScale{1.2f, 1.2f, 1};
  void ForceInit();  // after a change of these; both rings are hidden then

  void ShowSelectRing() { Show(selectRing, true); }
  void HideSelectRing() { Show(selectRing, false); }
  void ShowAttackRing() { Show(attackRing, true); }
  void HideAttackRing() { Show(attackRing, false); }
  void HideAll();
  bool IsSelectVisible() const;
  bool IsAttackVisible() const;

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;

 private:
  void Lay(Ref<SpriteRenderer>& ring, const char* name, const Sprite& sprite, int order);
  static void Show(const Ref<SpriteRenderer>& ring, bool isShown);

  Ref<SpriteRenderer> selectRing, attackRing;
};
