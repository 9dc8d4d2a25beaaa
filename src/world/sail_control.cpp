/*
 * Derives the state of a ship's sails from its hit points and its speed from the sails and other
 * effects. The server sets the synced state and writes the product to the mover; clients only
 * choose the sprite. A change in another speed effect needs a new call to have its result reach
 * the mover.
 */
#include "world/sail_control.h"

#include <algorithm>

#include "combat/elmo_slow_debuff.h"
#include "combat/player_health.h"
#include "combat/speed_boost_ability.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/fields.h"
#include "engine/world.h"
#include "player/player_inventory.h"
#include "world/ship_route_move.h"

static const Registered<SailControl> registered;

void SailControl::Fields(FieldVisitor& field) {
  field("sailsRaisedSprite", sailsRaisedSprite);
  field("sailsLoweredSprite", sailsLoweredSprite);
  field("loweredSpeedMultiplier", loweredSpeedMultiplier);
  field("healthThreshold", healthThreshold);
}

void SailControl::OnCreate() {
  // The base speed is kept before the first product overwrites it; starting from the mover's own
  // value later would multiply the factors again and again.
  if (auto* mover = Get<ShipRouteMove>()) originalSpeedMultiplier = mover->speedMultiplier;
}

void SailControl::OnServerStart() { CheckHealthAndUpdateSails(false); }

void SailControl::CheckHealthAndUpdateSails(bool forceRefresh) {
  if (!ServerOnly()) return;
  const auto* health = Get<PlayerHealth>();
  // A ship without health keeps its sails up, a dead one does not. With the default threshold 26
  // of 100 points lower them and 27 don't. The floor of 1 prevents a division by 0.
  const bool raised =
      !health || (!health->isDead &&
                  float(health->hp) / float(std::max(health->maxHp.Get(), 1)) > healthThreshold);
  if (raised == sailsRaised && !forceRefresh) return;
  sailsRaised = raised;
  ApplySpeedMultiplier();
}

void SailControl::ApplySpeedMultiplier() {
  if (!ServerOnly()) return;
  auto* mover = Get<ShipRouteMove>();
  if (!mover) return;
  // Each call starts from the base. Sails at 0.5 and a boost of 0.4 turn 1 into 0.7, before the
  // inventory's factor.
  float speed = originalSpeedMultiplier;
  if (!sailsRaised) speed *= loweredSpeedMultiplier;
  if (auto* inventory = Get<PlayerInventory>()) speed *= inventory->GetSailSpeedMultiplier();
  if (auto* stone = Get<SpeedBoostAbility>(); stone && stone->isBoostActive)
    speed *= 1 + stone->speedBoostMultiplier;
  if (auto* fire = Get<ElmoSlowDebuff>(); fire && fire->IsSlowActive())
    speed *= ElmoSlowDebuff::speedFactor;
  mover->speedMultiplier = speed;
}

void SailControl::OnClientStart() {
  Object* sails = GetObject().Child("Sails");
  if (!sails) {
    sails = &GetWorld().Create("Sails", &GetObject());
    sails->Add<SpriteRenderer>().SetOrder(1);
  }
  sailRenderer = sails->Get<SpriteRenderer>();
  ShowSails();
}

void SailControl::ShowSails() {
  const Sprite& sprite = sailsRaised ? sailsRaisedSprite : sailsLoweredSprite;
  // The state may change before the renderer is known; the call at the end of the client's start
  // makes up for that.
  if (sailRenderer && sprite) sailRenderer->SetSprite(sprite);
}
