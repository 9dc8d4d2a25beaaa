/*
 * Holds the choice to what the player owns and reports changes through Remember, with a pause
 * between reports.
 */
#include "client/hud/weapon_supply.h"

#include <algorithm>

#include "client/hud/item_use.h"

static constexpr double tellingInterval = 0.3;  // the server ignores what comes sooner

static bool IsOwned(const std::string& itemId) { return ItemUse::Of(itemId).count > 0; }

void WeaponSupply::Choose(const std::string& itemId) {
  if (IsOwned(itemId)) chosen = itemId;
}

void WeaponSupply::OnUpdate() {
  // Until something is owned nothing is reported, so a stock that has not arrived does not
  // overwrite the remembered choice.
  if (!isKnown) {
    const auto first = std::ranges::find_if(itemIds, IsOwned);
    if (first == itemIds.end()) return;
    isKnown = true;
    chosen = IsOwned(Remembered()) ? Remembered() : *first;
  }
  if (!IsOwned(chosen)) chosen.clear();
  // The cooldown starts only if there is a difference to report.
  if (chosen != Remembered() && telling.TryBegin(tellingInterval)) Remember(chosen);
}
