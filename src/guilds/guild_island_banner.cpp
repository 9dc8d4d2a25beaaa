/*
 * Hangs a label over a guild island and refreshes it every frame from what the islands' user
 * interface knows of the owner, whom it looks up by the id on the spawner of the same object.
 */
#include "guilds/guild_island_banner.h"

#include "client/view/label_scale.h"
#include "engine/draw/world_text.h"
#include "engine/text.h"
#include "engine/world.h"
#include "guilds/guild_island_spawner.h"
#include "guilds/guild_island_ui.h"
#include "guilds/guild_tower_look.h"

static const Registered<GuildIslandBanner> registered;

static constexpr Vec3 overTheFort{0, 1.9f};
static constexpr float fontSize = 6.5f;
static constexpr int orderOverSmoke = 12;

void GuildIslandBanner::OnCreate() {
  if (GetWorld().headless) return SetEnabled(false);
  tag = AddLabel(GetObject(), "Owner", fontSize, orderOverSmoke);
  tag->GetObject().SetLocalPosition(overTheFort);
  TextStyle style = tag->Style();
  style.title = true;
  tag->SetStyle(style);
}

void GuildIslandBanner::OnUpdate() {
  const auto* news = GuildIslandUI::Instance();
  if (!news) return;
  const std::string& owner = news->OwnerOf(Get<GuildIslandSpawner>()->islandId);
  // The text is made anew only when the owner changes; an island without one gets an empty text
  // rather than "[]".
  if (owner != shown) {
    shown = owner;
    tag->SetText(owner.empty() ? "" : Concat("[", Nfkc(owner), "]"));
  }
  tag->SetTint(GuildTowerLook::ColorOf(owner));
  const float scale = LabelScale();
  tag->GetObject().SetLocalScale({scale, scale, 1});
}
