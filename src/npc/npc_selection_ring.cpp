#include "npc/npc_selection_ring.h"

#include "engine/draw/sprite_renderer.h"
#include "engine/fields.h"
#include "engine/world.h"

static const Registered<NpcSelectionRing> registered;

void NpcSelectionRing::Fields(FieldVisitor& field) {
  field("selectRingSprite", selectRingSprite);
  field("attackRingSprite", attackRingSprite);
  field("ringOffset", ringOffset);
  field("ringScale", ringScale);
}

void NpcSelectionRing::OnCreate() { ForceInit(); }

void NpcSelectionRing::ForceInit() {
  if (GetWorld().headless) return;
  Lay(selectRing, "SelectRing", selectRingSprite, 3);
  Lay(attackRing, "AttackRing", attackRingSprite, 4);
}

void NpcSelectionRing::Lay(Ref<SpriteRenderer>& ring, const char* name, const Sprite& sprite,
                           int order) {
  if (!ring) ring = GetWorld().Create(name, &GetObject()).Add<SpriteRenderer>();
  ring->SetSprite(sprite);
  ring->SetOrder(order);
  ring->SetEnabled(false);
  ring->GetObject().SetLocalPosition(ringOffset);
  ring->GetObject().SetLocalScale(ringScale);
}

void NpcSelectionRing::Show(const Ref<SpriteRenderer>& ring, bool isShown) {
  if (ring) ring->SetEnabled(isShown);
}
void NpcSelectionRing::HideAll() {
  HideSelectRing();
  HideAttackRing();
}
bool NpcSelectionRing::IsSelectVisible() const { return selectRing && selectRing->IsEnabled(); }
bool NpcSelectionRing::IsAttackVisible() const { return attackRing && attackRing->IsEnabled(); }
