/*
 * Shows a card for each permanent booster the player has and one for premium while it runs. Each
 * update gathers the flags and the remaining time in one tuple, and the cards are rebuilt only if
 * it differs from the last one shown.
 */
#include "client/menus/ship_boosters.h"

#include "client/hud/time_left.h"
#include "net/net_identity.h"
#include "player/player_inventory.h"

static const Registered<ShipBoosters> registered;

void ShipBoosters::OnCreate() {
  cards.Setup(Element(GetObject())("Content"), "BoosterCard", &Card::name,
              [](const Element& row, const Card& card) {
                row("BoosterIcon").Picture(Sprites::Load(card.picture));
                row("BoosterName").Say(card.name);
                row("Bonus").Say(card.bonus);
                row("Time").Say(card.time);
              });
  // A player with nothing gives the same tuple that shown starts with, so OnUpdate would never
  // touch the rows for him. They have to be emptied here.
  cards.Show({});
}

void ShipBoosters::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  if (!player) return;
  const auto& bag = *player->Get<PlayerInventory>();
  // Time is compared as formatted text, not in seconds, so the cards change only when the words
  // do. An empty text means no premium.
  const std::tuple now(
      bag.HasBooster("booster_gunner"), bag.HasBooster("booster_vision"),
      bag.IsPremium() ? FormatLongTime(bag.GetPremiumSecondsRemaining()) : std::string());
  if (now == shown) return;
  shown = now;
  const auto& [hasGunner, hasVision, premiumTime] = now;

  std::vector<Card> owned;
  if (hasGunner) owned.push_back({"gunner", "Gunner", "+5% DMG", "Infinite time"});
  if (hasVision) owned.push_back({"visionimage", "Vision", "+4 VIS Range", "Infinite time"});
  if (!premiumTime.empty())
    owned.push_back({"premium", "Premium", "+10% Repair / Shop / Respawn HP", premiumTime});
  cards.Show(owned);
}
