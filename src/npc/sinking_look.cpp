/*
 * Shows or hides the pictures, click area, bar, name and rings of something that can sink, by its
 * stage and by whether its map is shown. Show applies both together, so a change of either goes
 * through it. Sink starts a routine that waits, fades the pictures and hides them; Return ends
 * that routine and brings everything back. In a headless world the stage stays as it is.
 */
#include "npc/sinking_look.h"

#include "client/view/afloat.h"
#include "combat/entity_fade_effect.h"
#include "engine/colliders.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"
#include "net/net_component.h"
#include "npc/npc_health_bar.h"
#include "npc/npc_name_display.h"
#include "npc/npc_selection_ring.h"
#include "world/map_zone_manager.h"

static constexpr float sinkingTime = 1.5f;

void SinkingLook::OnClientStart(const std::string& mapId) {
  if (entity.GetWorld().headless) return;
  SetVisibleForMap(MapZoneManager::ShouldShowObjectForLocalMap(mapId));
  if (stage == Stage::Afloat) entity.Get<EntityFadeEffect>()->StartFadeIn();
}

void SinkingLook::SetVisibleForMap(bool visible) {
  isOnShownMap = visible;
  Show(stage);
}

std::vector<SpriteRenderer*> SinkingLook::Sprites() const {
  std::vector<SpriteRenderer*> sprites;
  for (const std::string& picture : pictures)
    for (auto* sprite : entity.GetObject().Child(picture)->GetAllBelow<SpriteRenderer>(true))
      sprites.push_back(sprite);
  return sprites;
}

void SinkingLook::Show(Stage next) {
  stage = next;
  const bool isWhole = isOnShownMap && (stage == Stage::Afloat || stage == Stage::Hit);
  for (auto* sprite : Sprites())
    sprite->SetEnabled(isWhole || (isOnShownMap && stage == Stage::Sinking));
  for (auto* hull : entity.GetObject().GetAllBelow<Afloat>(true))
    hull->isSinking = stage == Stage::Sinking;
  // During Hit the object still looks whole, but its click area is already off.
  entity.Get<Collider>()->SetEnabled(isOnShownMap && stage == Stage::Afloat);
  entity.Get<NpcHealthBar>()->SetVisible(isWhole);
  entity.Get<NpcNameDisplay>()->SetVisible(isWhole);
  if (!isWhole) entity.Get<NpcSelectionRing>()->HideAll();
}

void SinkingLook::Fade(float opacity) {
  for (auto* sprite : Sprites()) {
    Color tint = sprite->Tint();
    tint.a = opacity;
    sprite->SetTint(tint);
  }
  // The offset runs from 0 at full opacity down to -depth: with depth 2 and opacity 0.25 it is 2 *
  // (0.25 - 1) = -1.5.
  if (depth > 0)
    entity.GetObject().Child(pictures.front())->SetLocalPosition({0, depth * (opacity - 1)});
}

void SinkingLook::Sink() {
  if (!entity.GetWorld().headless) sinking = entity.Start(GoDown());
}

Routine SinkingLook::GoDown() {
  Show(Stage::Hit);
  co_await Seconds{timeOfFlight};
  Show(Stage::Sinking);
  for (float age = 0; age < sinkingTime; age += float(entity.GetWorld().deltaTime)) {
    Fade(1 - age / sinkingTime);
    co_await NextFrame{};
  }
  Show(Stage::Gone);
}

void SinkingLook::Return() {
  if (entity.GetWorld().headless) return;
  // The routine has to end first, or it would go on fading and finally hide what has just
  // returned.
  sinking.Stop();
  Fade(1);
  Show(Stage::Afloat);
  entity.Get<EntityFadeEffect>()->StartFadeIn();
}

void SinkingLook::OnDeadChanged(bool isDead) {
  // From Hit or Sinking the running routine reaches Gone by itself, so its fade is not cut short
  // here.
  if (isDead && stage == Stage::Afloat && !entity.GetWorld().headless) Show(Stage::Gone);
}
