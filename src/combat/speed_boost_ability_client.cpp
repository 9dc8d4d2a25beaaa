/*
 * Sends the player's order for a boost and draws the trail of boosted ships. OnClientStart sets up
 * the emitter once; after that the synced flag only changes its rate, so particles already out
 * live on to their end. Without a trail, as on a headless client, the flag has no visible effect.
 */
#include "client/hud/active_buff_ui.h"
#include "combat/speed_boost_ability.h"
#include "engine/draw/particles.h"
#include "engine/world.h"
#include "player/player_inventory.h"

static constexpr int orderBelowShips = 9;
static constexpr float particlesPerSecond = 40, particleLife = 0.6f;
static constexpr float spread = 0.2f, smallest = 0.96f, largest = 1.92f;  // world units

void SpeedBoostAbility::TryActivateBoost() {
  // Activate makes the same checks on the server, which decides; here they spare an order that
  // would be refused.
  if (GetBoostTimeRemaining() > 0 || GetCooldownRemaining() > 0) return;
  if (Get<PlayerInventory>()->HasAmmo(speedStoneId)) CmdActivateBoost();
}

void SpeedBoostAbility::OnClientStart() {
  if (GetWorld().headless || effectFrames.empty()) return;
  trail = GetWorld().Create("SpeedTrail", &GetObject()).Add<Particles>();
  trail->SetOrder(orderBelowShips);
  trail->frames = effectFrames;
  trail->opacity = {{0, 1}, {0.5f, 0.75f}, {1, 0}};
  trail->size = {{0, 1}, {1, 0.6f}};
  // The ship's position is read when the function is called, not when it is set, so new particles
  // appear where the ship is by then.
  trail->make = [this] {
    Random& random = GetWorld().random;
    const Vec2 aside{random.Float(-spread, spread), random.Float(-spread, spread)};
    return Particles::Particle{.position = GetObject().Position().XY() + aside,
                               .life = particleLife,
                               .size = random.Float(smallest, largest) * 0.64f,
                               .turn = random.Float(0, 360)};
  };
  // The boost may already be on when the trail is made, and changes before that found no trail to
  // switch, so the current state is applied once by hand.
  OnBoostChanged(false, isBoostActive);
}

void SpeedBoostAbility::OnLocalPlayerStart() {
  if (!GetWorld().headless) GetObject().GetOrAdd<ActiveBuffUI>();
}

void SpeedBoostAbility::OnBoostChanged(const bool&, const bool& now) {
  // At 40 particles a second, each living 0.6 seconds, about 24 are out at the same time.
  if (trail) trail->rate = now ? particlesPerSecond : 0;
}

void SpeedBoostAbility::ClearAllTrailParticles() {
  if (trail) trail->Clear();
}
