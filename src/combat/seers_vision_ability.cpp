/*
 * Switches the vision on for one consumed item and carries its end across logins, using the
 * network clock while playing and UTC for storage.
 */
#include "combat/seers_vision_ability.h"

#include <algorithm>

#include "engine/clock.h"
#include "engine/world.h"
#include "player/player_inventory.h"

static const Registered<SeersVisionAbility> registered;

float SeersVisionAbility::GetTimeRemaining() const {
  return float(std::max(endTime - NetworkTime(), 0.0));
}

static double UtcNow() { return double(UtcMilliseconds()) / 1000; }

void SeersVisionAbility::Activate() {
  // The test for a running vision comes first, so a second request uses up no item.
  if (IsVisionActive() || Get<PlayerInventory>()->ConsumeAmmo(seerVisionId, 1) == 0) return;
  endUtc = UtcNow() + visionDuration;
  endTime = NetworkTime() + visionDuration;
  MarkDirty(GetObject());
}

void SeersVisionAbility::Apply(const PlayerState& stored) {
  // The stored value is an end in UTC seconds, not a duration. If it lies 50 s ahead, the vision
  // ends 50 s from now; a past one or 0 leaves it off.
  endUtc = stored.seerVisionRemaining;
  endTime = NetworkTime() + std::max(endUtc - UtcNow(), 0.0);
}

void SeersVisionAbility::AddTo(PlayerSavePayload& player) const {
  player.seerVisionRemaining = IsVisionActive() ? endUtc : 0;
}
