/*
 * Draws flotsam on a client. Show combines two independent switches, the synced isActive and
 * whether its map is on view, and a change of either calls it again. When the piece becomes active
 * it also fades in, with the running fade held in fading.
 */
#include <algorithm>

#include "client/hud/reward_notification_ui.h"
#include "engine/colliders.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/text.h"
#include "engine/world.h"
#include "npc/glitter_entity.h"
#include "world/map_zone_manager.h"

static constexpr float fadeInDuration = 0.45f;

// "glitters/1" and so on, until two numbers in a row are missing.
static std::vector<Sprite> LoadPictures() {
  std::vector<Sprite> pictures;
  // One gap is bridged: with 1, 2 and 4 there, 3 is passed over, and the search ends after 5 and
  // 6. It goes no further than 64 in any case.
  for (int number = 1, missing = 0; number < 65 && missing < 2; ++number) {
    const Sprite picture = Sprites::Load(Concat("glitters/", number));
    missing = picture ? 0 : missing + 1;
    if (picture) pictures.push_back(picture);
  }
  return pictures;
}

void GlitterEntity::OnClientStart() {
  if (GetWorld().headless) return;
  const auto pictures = LoadPictures();
  // The network id picks the picture, so clients with the same pictures agree on it without a
  // message.
  if (!pictures.empty())
    GetObject().GetBelow<SpriteRenderer>(true)->SetSprite(pictures[NetId() % pictures.size()]);
  ClientSetVisibleForMap(MapZoneManager::ShouldShowObjectForLocalMap(mapId));
  fading = Start(FadeIn());
}

void GlitterEntity::ClientSetVisibleForMap(bool visible) {
  isOnShownMap = visible;
  Show();
}

void GlitterEntity::OnActiveChanged(const bool&, const bool& now) {
  Show();
  // Two fades at once would both write the tint.
  fading.Stop();
  if (now) fading = Start(FadeIn());
}

void GlitterEntity::Show() {
  const bool isShown = isActive && isOnShownMap;
  GetObject().GetBelow<SpriteRenderer>(true)->SetEnabled(isShown);
  Get<Collider>()->SetEnabled(isShown);
}

Routine GlitterEntity::FadeIn() {
  auto& picture = *GetObject().GetBelow<SpriteRenderer>(true);
  for (float age = 0;; age += float(GetWorld().deltaTime)) {
    picture.SetTint({1, 1, 1, std::min(age / fadeInDuration, 1.f)});
    if (age >= fadeInDuration) co_return;
    co_await NextFrame{};
  }
}

void GlitterEntity::ShowReward(std::string text) { RewardNotificationUI::ShowGlitterReward(text); }

void GlitterEntity::MoveTo(Vec3 place) { GetObject().SetPosition(place); }
