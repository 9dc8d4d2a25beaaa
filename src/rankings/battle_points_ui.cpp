/*
 * Holds the total and rank that the server last told and draws them as a text and a bar. The
 * message handler just stores the values; the update compares them with what is shown and redraws
 * on a change. Other windows read the same values and wording through the static functions, and a
 * lost connection resets them.
 */
#include "rankings/battle_points_ui.h"

#include "client/kit/element.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/record.h"
#include "protocol/ranking_messages.h"
#include "rankings/battle_points_ranks.h"

static const Registered<BattlePointsUI> registered;

static constexpr Color fillColor{0.45f, 0.85f, 1, 0.85f};

struct LatestPoints {
  int64_t points = 0;
  int rank = 1;
};
static const PerWorld<LatestPoints> latest;

int64_t BattlePointsUI::LatestBp() { return latest->points; }
int BattlePointsUI::LatestRank() { return latest->rank; }

std::string BattlePointsUI::Progress(int64_t points, int rank) {
  if (rank >= BattlePointsRanks::Count) return FormatGrouped(points) + " (MAX)";
  return Concat(FormatGrouped(points), " / ",
                FormatGrouped(BattlePointsRanks::GetThreshold(rank + 1)));
}

// The share counts from zero points, not from the current rank's threshold, so the bar drops when
// a rank is reached: 99 of 100 points fill 0.99, while 100 of 300 fill 0.33.
float BattlePointsUI::Share(int64_t points, int rank) {
  if (rank >= BattlePointsRanks::Count) return 1;
  return float(points) / float(BattlePointsRanks::GetThreshold(rank + 1));
}

void BattlePointsUI::OnCreate() {
  const Element frame(GetObject());
  text = frame("bptxt").Get<Text>();
  bar = FillBar::On(*frame("bpimage").Get());
  NetClient& client = NetClient::Current();
  client.Handle<BattlePointsUpdateMessage>(*this, [](BattlePointsUpdateMessage& message) {
    *latest = {message.battlePoints, message.rankIndex};
  });
  client.disconnected.Add(*this, [](auto&) { *latest = {}; });
}

void BattlePointsUI::OnUpdate() {
  const std::pair now(latest->points, latest->rank);
  if (std::exchange(shown, now) == now) return;
  text->SetText("BP: " + Progress(latest->points, latest->rank));
  bar->Show(Share(latest->points, latest->rank), fillColor);
}
