#include "combat/seers_vision_ability.h"

#include <algorithm>

#include "engine/clock.h"
#include "engine/world.h"
#include "persistence/database_manager.h"
#include "player/player_inventory.h"

static const Registered<SeersVisionAbility> registered;

float SeersVisionAbility::GetTimeRemaining() const {
  return float(std::max(endTime - NetworkTime(), 0.0));
}

void SeersVisionAbility::Activate() {
  if (IsVisionActive() || Get<PlayerInventory>()->ConsumeAmmo(seerVisionId, 1) == 0) return;
  endTime = NetworkTime() + visionDuration;
  if (auto* database = GetWorld().FindFirst<DatabaseManager>()) database->MarkDirty(GetObject());
}

// It is stored by the calendar, which goes on while neither the player nor the server is there.
static double UtcNow() { return double(UtcMilliseconds()) / 1000; }

void SeersVisionAbility::Apply(const PlayerState& stored) {
  endTime = NetworkTime() + std::max(stored.seerVisionRemaining - UtcNow(), 0.0);
}

void SeersVisionAbility::AddTo(PlayerSavePayload& player) const {
  player.seerVisionRemaining = IsVisionActive() ? UtcNow() + GetTimeRemaining() : 0;
}
