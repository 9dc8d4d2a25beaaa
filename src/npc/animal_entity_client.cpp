/*
 * Shows on a client what befalls an animal: its picture, damage numbers, reward notes, sinking and
 * return. Before an effect is put up, look is asked whether the animal is on the shown map.
 */
#include "client/hud/floating_damage_text.h"
#include "client/hud/reward_notification_ui.h"
#include "combat/blood_splatter_effect.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"
#include "npc/animal_entity.h"

void AnimalEntity::OnSpriteChosen(const int&, const int& now) {
  if (now >= 0 && size_t(now) < spawnSprites.size())
    GetObject().Child("Body")->GetBelow<SpriteRenderer>(true)->SetSprite(spawnSprites[size_t(now)]);
}

void AnimalEntity::ShowDamage(int amount) {
  if (look.IsOnShownMap()) FloatingDamageText::Spawn(GetObject().Position(), amount, {});
}

void AnimalEntity::ShowReward(int gold, int exp, bool isKiller) {
  if (look.IsOnShownMap()) RewardNotificationUI::ShowNpcReward(gold, 0, exp, animalName, isKiller);
}

void AnimalEntity::ShowSinking() {
  look.Sink();
  After(SinkingLook::timeOfFlight, [this] {
    // The map is asked about again when the time is up, as the player may have switched maps
    // meanwhile.
    if (look.IsOnShownMap()) BloodSplatterEffect::Spawn(GetObject().Position());
  });
}

void AnimalEntity::ShowRespawn(Vec3 place) {
  GetObject().SetPosition(place);
  look.Return();
}
