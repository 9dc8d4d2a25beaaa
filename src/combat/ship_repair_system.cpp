/*
 * Runs the server's part of a repair. Two orders switch a routine on and off, and the routine
 * heals in steps until the ship is full, loses hit points or is cancelled. The synced flag
 * isRepairing goes along with the routine and tells clients about it. Both orders share one
 * cooldown, so a stop that comes within a second of a start is dropped.
 */
#include "combat/ship_repair_system.h"

#include "combat/player_health.h"
#include "engine/fields.h"
#include "engine/world.h"
#include "player/player_inventory.h"

static const Registered<ShipRepairSystem> registered;

static constexpr double pauseBetweenOrders = 1;
static constexpr float premiumHealing = 1.1f, premiumInterval = 0.9f;

void ShipRepairSystem::Fields(FieldVisitor& field) {
  field("healPerTick", healPerTick);
  field("tickInterval", tickInterval);
}

float ShipRepairSystem::TickInterval() const {
  return Get<PlayerInventory>()->IsPremium() ? tickInterval * premiumInterval : tickInterval;
}

void ShipRepairSystem::StartRepair() {
  const auto& health = *Get<PlayerHealth>();
  // TryBegin stands first, so a start refused for another reason, such as full health, still uses
  // up the pause.
  if (!toggling.TryBegin(pauseBetweenOrders) || isRepairing || health.isDead ||
      health.hp >= health.maxHp)
    return;
  isRepairing = true;
  repairing = Start(Repair());
}

void ShipRepairSystem::StopRepair() {
  if (toggling.TryBegin(pauseBetweenOrders)) CancelRepairFromServer();
}

void ShipRepairSystem::CancelRepairFromServer() {
  repairing.Stop();
  isRepairing = false;
}

Routine ShipRepairSystem::Repair() {
  auto& health = *Get<PlayerHealth>();
  double nextGain = GetWorld().time + TickInterval();
  // The value before is that of the last frame with our own gain included, so going from 9000 to
  // 14000 by healing continues, while a drop from 14000 to 13500 ends the repair.
  for (int before = health.hp; health.hp >= before && health.hp < health.maxHp;
       co_await NextFrame{}) {
    if (GetWorld().time >= nextGain) {
      const bool isPremium = Get<PlayerInventory>()->IsPremium();
      health.Heal(isPremium ? int(std::ceil(float(healPerTick) * premiumHealing)) : healPerTick);
      lastRepairHealTime = GetWorld().time;
      // Counting from the due time keeps late frames from stretching the rhythm: a gain due at 3.0
      // but given at 3.1 is followed by one due at 6.0.
      nextGain += TickInterval();
    }
    before = health.hp;
  }
  // Reached only when the loop ends by itself; a routine stopped from outside never gets here, so
  // CancelRepairFromServer clears the flag too.
  isRepairing = false;
}
