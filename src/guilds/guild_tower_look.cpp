/*
 * Shows the state of a guild's tower on a client. OnCreate looks up the tower's sprites and sets
 * up two particle emitters, whose make functions place each new particle. OnUpdate then works
 * everything out anew from NpcShip, GuildIslandTower and the body's sprite, and sets the ruin, the
 * flag and the emitters' rates by it.
 */
#include "guilds/guild_tower_look.h"

#include "client/kit/palette.h"
#include "engine/draw/particles.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/text.h"
#include "engine/world.h"
#include "guilds/guild_island_tower.h"
#include "net/net_identity.h"
#include "npc/npc_ship.h"
#include "world/map_zone_manager.h"
#include "world/ship_identity.h"

static const Registered<GuildTowerLook> registered;

static constexpr double flagFramesPerSecond = 10;
static constexpr float smokesBelow = 0.65f, burnsBelow = 0.35f;  // of its hit points
static constexpr int orderOverShips = 11;

Color GuildTowerLook::ColorOf(const std::string& ownerTag) {
  const NetIdentity* player = LocalPlayer();
  // This must come before the comparison: a player without a guild has an empty tag too, and would
  // see nobody's towers as his own.
  if (ownerTag.empty()) return {0.95f, 0.95f, 0.92f};
  const bool isOwn = player && EqualsIgnoreCase(player->Get<ShipIdentity>()->guildTag, ownerTag);
  return isOwn ? Palette::green : Palette::red;
}

void GuildTowerLook::OnCreate() {
  // The references below stay unset then, and OnUpdate would use them untested.
  if (GetWorld().headless) return SetEnabled(false);
  Object& tower = GetObject();
  body = tower.Child("Ship")->Get<SpriteRenderer>();
  flag = tower.Child("Ship/Flag")->Get<SpriteRenderer>();
  ruin = tower.Child("Ruin")->Get<SpriteRenderer>();
  foam = tower.Child("Foam")->Get<SpriteRenderer>();
  waving = Sprites::LoadSet("Towers/flag");

  smoke = AddSmoke("Smoke");
  smoke->size = {{0, 0.5f}, {1, 2.2f}};
  smoke->opacity = {{0, 0}, {0.15f, 0.75f}, {0.5f, 0.45f}, {1, 0}};
  smoke->make = [this] {
    Random& random = GetWorld().random;
    const float grey = random.Float(0.12f, 0.3f);
    // Asked anew for each puff: smoke rises from low down once the ruin shows, and from the top
    // while the tower stands.
    const float height = ruin->IsEnabled() ? 0.25f : 0.95f;
    return Particles::Particle{
        .position = GetObject().Position().XY() + Vec2{random.Float(-0.2f, 0.2f), height},
        .velocity = {random.Float(0.1f, 0.25f), random.Float(0.5f, 0.8f)},
        .life = random.Float(1.8f, 2.6f),
        .size = random.Float(0.35f, 0.55f),
        .color = {grey, grey, grey, 1}};
  };
  fire = AddSmoke("Fire");
  fire->size = {{0, 1}, {1, 0.3f}};
  fire->color = {{0, Color{1, 0.85f, 0.4f, 1}},
                 {0.5f, Color{1, 0.45f, 0.1f, 1}},
                 {1, Color{0.6f, 0.1f, 0.05f, 1}}};
  fire->opacity = {{0, 0.9f}, {0.6f, 0.7f}, {1, 0}};
  // One height is enough here, as OnUpdate lets fire burn only while the tower stands.
  fire->make = [this] {
    Random& random = GetWorld().random;
    return Particles::Particle{
        .position = GetObject().Position().XY() + Vec2{random.Float(-0.3f, 0.3f), 0.92f},
        .velocity = {random.Float(-0.05f, 0.1f), random.Float(0.35f, 0.6f)},
        .life = random.Float(0.4f, 0.7f),
        .size = random.Float(0.2f, 0.34f)};
  };
}

// Makes the emitter for the fire as well as for the smoke.
Particles& GuildTowerLook::AddSmoke(const char* name) {
  auto& particles = GetWorld().Create(name, &GetObject()).Add<Particles>();
  particles.SetOrder(orderOverShips);
  return particles;
}

void GuildTowerLook::OnUpdate() {
  const auto& ship = *Get<NpcShip>();
  // The ship can be dead while its body is still fully shown. The ruin waits for the body to fade
  // or go, so it does not stand inside a whole tower.
  const bool isStanding = body->IsEnabled() && body->Tint().a == 1;  // until the last ball arrives
  const bool isOnShownMap = MapZoneManager::ShouldShowObjectForLocalMap(ship.mapId);
  foam->SetEnabled(isOnShownMap);
  ruin->SetEnabled(isOnShownMap && ship.isDead && !isStanding);

  Color dye = ColorOf(Get<GuildIslandTower>()->ownerTag);
  // The flag takes over the body's opacity, so it fades along with it.
  dye.a = body->Tint().a;
  flag->SetTint(dye);
  // With no frames loaded, the remainder below would divide by zero.
  if (!waving.empty()) {
    // Each flag at its own time.
    const auto frame = uint64_t(GetWorld().time * flagFramesPerSecond) + GetObject().id * 3;
    // At 2 seconds the tower with id 5 is at 20 + 15 = 35, which in a set of 8 frames is frame 3.
    flag->SetSprite(waving[frame % waving.size()]);
  }

  // A maxHp of 0 is taken as 1 to keep the division valid.
  const float health = float(ship.hp) / float(std::max(+ship.maxHp, 1));
  const bool isBurning = isStanding && health < burnsBelow;
  // The first case that fits wins. A standing tower with 300 of 1000 hit points is at 0.3, so it
  // smokes at 9 and burns at 26; with 500 it smokes at 4 without fire.
  smoke->rate = ruin->IsEnabled() ? 7 : isBurning ? 9 : isStanding && health < smokesBelow ? 4 : 0;
  fire->rate = isBurning ? 26 : 0;
}
