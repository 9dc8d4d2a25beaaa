/*
 * Opening the window asks the server for the player's own total and for the leaderboard, and the
 * two answers arrive by different ways. The leaderboard message is handled here and turned into
 * rows. The player's total is picked up from BattlePointsUI during updates and drawn again when it
 * has changed.
 */
#include "rankings/battle_points_panel_ui.h"

#include "client/kit/window.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/layout.h"
#include "engine/ui/operation.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/value_controls.h"
#include "net/net_client.h"
#include "net/record.h"
#include "rankings/battle_points_ranks.h"
#include "rankings/battle_points_ui.h"
#include "world/ship_identity.h"

static const Registered<BattlePointsPanelUI> registered;
static const OfferedOperation toggle("BattlePointsPanelUI.TogglePanel",
                                     &BattlePointsPanelUI::TogglePanel);

static constexpr int rowsShown = 100;

static Sprite MedalPicture(int spriteId) {
  return spriteId > 0 ? Sprites::Load(Concat("BattlePointsMedal/", spriteId)) : Sprite();
}
static std::string Numbered(int number, std::string_view name) {
  return Concat('(', FormatPadded(number, 2), ") ", name);
}

void BattlePointsPanelUI::TogglePanel() {
  if (LocalPlayer()) Get<Window>()->Toggle();
}

void BattlePointsPanelUI::OnCreate() {
  const Element panel(GetObject());
  rows.Setup(panel("Content"), "Row", &Row::rank, [](const Element& line, const Row& row) {
    line("Medal").Picture(MedalPicture(row.medal));
    line("RankName").Write(Numbered(row.rank, row.name));
    line("Threshold").Write(FormatGrouped(row.points));
    line.Select(row.isOwn);
  });
  NetClient& client = NetClient::Current();
  client.Handle<BattlePointsLeaderboardResponseMessage>(
      *this, [this](auto& message) { ShowLeaderboard(message); });
  client.disconnected.Add(*this, [this](auto&) { rows.Show({}); });
}

void BattlePointsPanelUI::OnEnable() {
  NetClient& client = NetClient::Current();
  client.Send(BattlePointsRequestMessage{});
  client.Send(BattlePointsLeaderboardRequestMessage{rowsShown});
  seeksOwnRow = true;
}

void BattlePointsPanelUI::OnUpdate() {
  const std::pair now(BattlePointsUI::LatestBp(), BattlePointsUI::LatestRank());
  // The stored pair starts at -1 points, which differs from the 0 points held before the server
  // has told anything, so the first update draws too.
  if (std::exchange(shown, now) != now) ShowRank(now.first, now.second);
}

void BattlePointsPanelUI::ShowRank(int64_t points, int rank) const {
  const Element panel(GetObject());
  panel("RankMedal").Picture(MedalPicture(BattlePointsRanks::GetMedalSpriteId(rank)));
  if (rank > 0)
    panel("RankText").Write(Numbered(rank, BattlePointsRanks::GetName(rank)));
  else
    panel("RankText").Say("MY BATTLE POINTS");
  panel("PointsText").Write(BattlePointsUI::Progress(points, rank));
  panel("PointsBar").Get<Slider>()->SetValue(BattlePointsUI::Share(points, rank));

  // At rank 61 this is 62: the block is hidden, the name comes back empty and the medal stays that
  // of rank 61.
  const int next = rank + 1;
  panel("Next").Show(next <= BattlePointsRanks::Count);
  panel("NextMedal").Picture(MedalPicture(BattlePointsRanks::GetMedalSpriteId(next)));
  panel("NextRank").Write(BattlePointsRanks::GetName(next));
}

void BattlePointsPanelUI::ShowLeaderboard(const BattlePointsLeaderboardResponseMessage& message) {
  const auto* ship = LocalPlayer() ? LocalPlayer()->Get<ShipIdentity>() : nullptr;
  // Without a ship there is no name to find the own row by. The answer is then dropped and the
  // wish to scroll stays for the next one.
  if (!ship || !message.entries) return;
  std::vector<Row> best;
  int ownPlace = -1;
  for (const auto& entry : *message.entries) {
    const std::string name = entry.playerName.value_or("");
    // The name is compared as it was sent; Nfkc changes just the text shown. An entry without a
    // name is shown as "?" and is not taken for the player's own.
    const bool isOwn = !name.empty() && EqualsIgnoreCase(name, ship->playerName);
    if (isOwn) ownPlace = int(best.size());
    best.push_back({entry.rank, name.empty() ? "?" : Nfkc(name), entry.battlePoints,
                    entry.medalSpriteId, isOwn});
  }
  rows.Show(best);
  // The flag is cleared before the size is looked at, so later answers leave the scroll position
  // alone. Fewer than two rows would make the divisor below zero or negative.
  if (!std::exchange(seeksOwnRow, false) || best.size() < 2) return;
  LayoutGroup::LayOutNow();
  // The first row gives 1 and the last gives 0: of 5 rows, place 1 gives 1 - 1/4 = 0.75. A player
  // who is not listed has place -1, which is raised to 0 and shows the top.
  GetObject().GetBelow<ScrollView>(true)->SetPosition(1 - float(std::max(ownPlace, 0)) /
                                                              float(best.size() - 1));
}
