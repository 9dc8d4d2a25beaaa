/*
 * Turns a hit into floating text: the number first, then the icons that belong to it.
 */
#include "combat/hit_number.h"

#include "client/hud/floating_damage_text.h"

void HitNumber::Show(Vec3 place) const {
  // Also keeps the later shots of a volley silent, icons included.
  if (damage <= 0) return;
  if (isCrit)
    FloatingDamageText::SpawnCrit(place, damage, color);
  else
    FloatingDamageText::Spawn(place, damage, color);
  if (hasGunpowder) ShowGunpowder(place);
  if (hasArmor) FloatingDamageText::SpawnIcon(place, "equipment/armor", {0.4f, 0.75f, 0.95f});
}

void HitNumber::ShowGunpowder(Vec3 place) {
  FloatingDamageText::SpawnIcon(place, "equipment/gunpowder", {0.85f, 0.55f, 0.15f});
}
