#include "npc/npc_health_bar.h"

#include "engine/object.h"
#include "npc/animal_entity.h"
#include "npc/npc_ship.h"

static const Registered<NpcHealthBar> registered;

auto NpcHealthBar::ReadHitPoints() const -> HitPoints {
  if (const auto* ship = Get<NpcShip>()) return {ship->hp, ship->maxHp};
  if (const auto* animal = Get<AnimalEntity>()) return {animal->hp, animal->maxHp};
  return {};
}

Sprite NpcHealthBar::Ornament() const {
  const auto* ship = Get<NpcShip>();
  return ship && ship->isAdmiralBoss ? Sprites::Load("admiralhp") : Sprite();
}
