/*
 * Fills the page from the components of the local player, and only when something on it has
 * changed. OnUpdate gathers the values of each frame into two tuples and compares them with the
 * ones last shown; on a difference it keeps them and calls Show, which reads the player afresh and
 * writes all the labels. A value newly added to Show must also join one of the tuples, or the page
 * won't follow it.
 */
#include "client/menus/ship_overview.h"

#include "client/kit/element.h"
#include "client/kit/window.h"
#include "client/view/player_name_display.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "net/net_identity.h"
#include "player/player_currency.h"
#include "player/player_elite.h"
#include "quests/quest_manager.h"
#include "rankings/battle_points_ranks.h"
#include "rankings/battle_points_ui.h"
#include "world/ship_route_move.h"

static const Registered<ShipOverview> registered;

// A level without a case of its own names its folder: 12 loads
// EliteSpriteSets/EliteSpriteImage/12/1. Two levels take a frame of their sprite set instead.
Sprite ShipOverview::PortraitOf(int level) {
  const std::string folder = "EliteSpriteSets/EliteSpriteImage/";
  switch (level) {
    case EliteDef::NewPlayerLevel:
      return Sprites::Load(folder + "New_Player/1");
    case EliteDef::GhostShipLevel:
      return Sprites::Load(folder + "ghost_ship/1");
    case EliteDef::DesignAdminLevel:
      return Sprites::Load(folder + "ghost_ship2/1");
    case EliteDef::RatPackLevel:
    case EliteDef::RaidMapDesignLevel:
      return PlayerElite::LoadSpriteSet(level).raised[EliteSpriteSet::Down1];
    default:
      return Sprites::Load(Concat(folder, level, "/1"));
  }
}

namespace {

// Ends with a line break, so that the name of the worn look starts on the next line. Without a
// ship the text is empty and the look stands alone.
std::string StatsOf(const EliteDef* ship) {
  if (!ship) return "";
  if (ship->IsDesignOnly()) return ship->displayName + '\n';
  return Concat(ship->displayName, " - ", FormatAtMost(ship->attackDamagePercent, 1), "% DMG - ",
                FormatGrouped(ship->totalHp), " HP\n");
}

std::string BattlePoints(const ShipIdentity& captain) {
  // The latest known rank goes first. Until there is one, the rank comes from the medal, whose ids
  // lie 100 higher: medal 103 gives rank 3, and medal 0 gives 0 instead of -100.
  const int latest = BattlePointsUI::LatestRank(), medal = captain.bpMedalSpriteId;
  const std::string_view rank =
      BattlePointsRanks::GetName(latest > 0 ? latest : std::max(medal - 100, 0));
  const int64_t points = BattlePointsUI::LatestBp();
  return Concat(rank.empty() ? "No Rank" : rank,
                points > 0 ? Concat(" (", FormatGrouped(points), ')') : "");
}
}  // namespace

void ShipOverview::OnCreate() {
  const Element page(GetObject());
  page("BadgesBtn").Click(*this, [popup = page("BadgePopup").Get<Window>()] { popup->Toggle(); });
}

void ShipOverview::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  if (!player) return;
  const auto& ship = *player->Get<ShipRouteMove>();
  const auto& elite = *player->Get<PlayerElite>();
  // std::tie holds references, so the comparison in each frame copies no strings; they are copied
  // only when the tuple is stored in shown.
  const auto now = std::tie(ship.playerName, ship.registrationDate, ship.playerId, ship.medalIndex,
                            player->Get<QuestManager>()->playerLevel.Get(),
                            player->Get<PlayerCurrency>()->exp.Get(), elite.elitePoints.Get(),
                            elite.equippedElite.Get(), elite.wornElite.Get(),
                            ship.fieldsPerSecond.Get(), ship.speedMultiplier.Get());
  // A tuple of values, since the results of the calls can't be relied on to outlive this statement
  // as references.
  const std::tuple honours(ship.bpMedalSpriteId, ship.bpMedalVisible, ship.earlyPirateBadgeVisible,
                           BattlePointsUI::LatestRank(), BattlePointsUI::LatestBp());
  if (now == shown && honours == shownHonours) return;
  shown = now;
  shownHonours = honours;
  Show(*player);
}

void ShipOverview::Show(const NetIdentity& player) const {
  const auto& ship = *player.Get<ShipRouteMove>();
  const auto& elite = *player.Get<PlayerElite>();
  // The look may differ from the equipped ship. Picture and design name follow the look, while
  // damage and hit points below come from equippedElite.
  const EliteDef* look = EliteDef::Get(elite.GetVisualEliteLevel());
  const std::string lookName = look ? look->displayName : "-";

  const Element page(GetObject());
  page("UsernameText").Write(ship.playerName.empty() ? "Unknown" : ship.playerName);
  page("DesignNameText").Say(lookName);
  const std::string badge = PlayerNameDisplay::BadgePicture(ship);
  page("Badge").Show(!badge.empty());
  if (!badge.empty()) page("Badge").Picture(Sprites::Load(badge));
  // If no portrait loads, the previous picture stays.
  if (const Sprite portrait = PortraitOf(elite.GetVisualEliteLevel()))
    page("ShipImage").Picture(portrait);
  page("ShipNameText")
      .Say(Concat(StatsOf(EliteDef::Get(elite.equippedElite)), lookName, " (Worn)"));

  page("Val_User ID").Say(Concat(ship.playerId));
  page("Val_Pirate Since").Say(ship.registrationDate.empty() ? "-" : ship.registrationDate);
  page("Val_Level").Say(Concat(player.Get<QuestManager>()->playerLevel.Get()));
  page("Val_EP").Say(FormatGrouped(player.Get<PlayerCurrency>()->exp));
  page("Val_ELP").Say(FormatGrouped(elite.elitePoints));
  page("Val_BP").Say(BattlePoints(ship));
  page("Val_Rank")
      .Say(ship.medalIndex > 0 ? Concat("Medal ", AsWritten(Concat(ship.medalIndex))) : "No Medal");
  // The speed is reckoned with at least 0.01, but the bracket shows the true multiplier: 2 fields
  // a second at multiplier 0 give 0.02 beside x0.
  const float multiplier = ship.speedMultiplier;
  page("Val_Speed")
      .Say(Concat(FormatAtMost(ship.fieldsPerSecond * std::max(multiplier, 0.01f), 2), " /s  (x",
                  FormatAtMost(multiplier, 2), ')'));
}
