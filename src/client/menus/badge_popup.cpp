/*
 * Offers the local captain the badges he has, marks the one he wears and sends his choice to
 * ShipMenuUI. Each update compares the captain's values with those last shown, and builds the
 * choices anew only when one differs. Rows then fills the rows whose badge changed.
 */
#include "client/menus/badge_popup.h"

#include "client/menus/ship_menu_ui.h"
#include "client/view/player_name_display.h"
#include "engine/text.h"
#include "net/net_identity.h"
#include "rankings/battle_points_ranks.h"
#include "world/ship_identity.h"

static const Registered<BadgePopup> registered;

void BadgePopup::OnCreate() {
  badges.Setup(
      Element(GetObject())("Badges"), "Option", &Badge::name,
      [this](const Element& row, const Badge& badge) {
        row("Txt").Say(badge.name);
        row("Icon").Picture(badge.picture.empty() ? Sprite() : Sprites::Load(badge.picture));
        row.Select(badge.isWorn);
        // The badge is copied into the action, because the list it comes from ends with OnUpdate.
        row.Click(*this, [this, badge] { Wear(badge); });
      });
}

void BadgePopup::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  if (!player) return;
  const auto& captain = *player->Get<ShipIdentity>();
  const auto now = std::tie(captain.playerId, captain.bpMedalSpriteId, captain.bpMedalVisible,
                            captain.earlyPirateBadgeVisible);
  if (now == shown) return;
  shown = now;

  std::vector<Badge> choices;
  // Medals 101 to 161 count, and the rank is what exceeds 100: medal 105 asks for the name of rank
  // 5 and shows the picture "BattlePointsMedal/105".
  if (const int medal = captain.bpMedalSpriteId; medal > 100 && medal < 162) {
    const std::string_view rank = BattlePointsRanks::GetName(medal - 100);
    choices.push_back({.name = rank.empty() ? "Battle Points Medal" : std::string(rank),
                       .picture = Concat("BattlePointsMedal/", medal),
                       .isBattlePoints = true});
  }
  if (captain.playerId >= 1 && captain.playerId <= 100)
    choices.push_back({.name = "1 of 100 early pirate.",
                       .picture = "specialmedal/1of100players",
                       .isEarlyPirate = true});
  choices.push_back({.name = "No Badge"});
  const std::string worn = PlayerNameDisplay::BadgePicture(captain);
  // The mark is part of the comparison of badges, so a change of badge refills both the row that
  // loses it and the row that gains it.
  for (Badge& badge : choices) badge.isWorn = badge.picture == worn;
  badges.Show(choices);
}

// The popup is part of a page: it doesn't come back with that.
void BadgePopup::OnDisable() { GetObject().SetActive(false); }

// "No Badge" passes false twice. If ShowBadge returns false, the popup stays open for another try.
void BadgePopup::Wear(const Badge& badge) {
  if (LocalPlayer()->Get<ShipMenuUI>()->ShowBadge(badge.isBattlePoints, badge.isEarlyPirate))
    GetObject().SetActive(false);
}
