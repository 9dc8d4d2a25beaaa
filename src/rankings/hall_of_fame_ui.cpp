/*
 * Fills the hall of fame window from two kinds of server answers: a ranking list for the chosen
 * category and the player's own standing. What the player does only opens a question; OnUpdate
 * sends it as soon as its pause allows, and the method that shows the answer closes it. Until then
 * the question stays open and is sent again every 1.5 seconds, so a lost answer needs no other
 * care. The countdown runs on local time from the seconds that came with the last list.
 */
#include "rankings/hall_of_fame_ui.h"

#include <cmath>

#include "client/kit/tabs.h"
#include "client/kit/window.h"
#include "client/shell/localization_manager.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/dropdown.h"
#include "engine/ui/operation.h"
#include "engine/ui/scroll_view.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/record.h"
#include "rankings/hall_of_fame_system.h"

static const Registered<HallOfFameUI> registered;
static const OfferedOperation toggle("HallOfFameUI.TogglePanel", &HallOfFameUI::TogglePanel);

static constexpr int allTime = 3;
// The dropdown offers these in this order, and its value goes to the server as the category.
// Whoever reorders them makes the server answer with another list than the one named.
static constexpr const char* categories[] = {
    "User Experience Points", "Guild Experience Points", "NPC Kills",
    "Player Kills",           "Monster Kills",           "Boarding",
    "Pirate Damage"};

// 18 loads "medal/18"; 0 or less gives an empty sprite, without a lookup.
static Sprite MedalPicture(int medal) {
  return medal > 0 ? Sprites::Load(Concat("medal/", medal)) : Sprite();
}

void HallOfFameUI::TogglePanel() {
  if (LocalPlayer()) Get<Window>()->Toggle();
}

void HallOfFameUI::OnCreate() {
  const Element panel(GetObject());
  // Serves both lists, so both row templates need these three texts.
  const auto fill = [](const Element& line, const Row& row) {
    line("RankText").Write(Concat(row.rank));
    // NFKC turns compatibility forms, such as full-width letters, into the ordinary ones.
    line("NameText").Write(Nfkc(row.name));
    line("AmountText").Write(FormatGrouped(row.amount));
    line.Select(row.isOwn);
  };
  best.Setup(panel("TopArea")("Content"), "TopRowTemplate", &Row::rank, fill);
  near.Setup(panel("NearArea"), "NearRowTemplate", &Row::rank, fill);

  tabs = Get<Tabs>();
  tabs->chosen.Add(*this, [this](int tab) { (tab == RankingTab ? list : ownRank).isOpen = true; });
  category = panel("FilterDD").Get<Dropdown>();
  category->changed.Add(*this, [this](int) { AskForList(); });

  NetClient& client = NetClient::Current();
  client.Handle<HallOfFameResponseMessage>(*this, [this](auto& message) {
    // An answer that comes after the player has picked another category is dropped. The question
    // is still open then, and OnUpdate asks for the new one.
    if (askedCategory == category->Value()) ShowList(message);
  });
  client.Handle<HallOfFameMyRankResponseMessage>(*this,
                                                 [this](auto& message) { ShowOwnRank(message); });
  // Closes the question about the own rank as well, and hides the page, since no rank came with
  // it.
  client.disconnected.Add(*this, [this](auto&) { ShowOwnRank({}); });
}

void HallOfFameUI::OnEnable() {
  std::vector<std::string> options;
  // Translated at each opening, so the names follow the language in use by then.
  for (const char* name : categories) options.push_back(LocalizationManager::T(name));
  category->SetOptions(std::move(options));
  tabs->Choose(RankingTab);
  AskForList();
}

void HallOfFameUI::OnUpdate() {
  NetClient& client = NetClient::Current();
  if (list.IsDue()) {
    // The category is read only now, when the request leaves. Three quick changes within the pause
    // thus end in one request, for the last of them.
    askedCategory = category->Value();
    client.Send(HallOfFameRequestMessage{askedCategory, allTime});
  }
  if (ownRank.IsDue()) client.Send(HallOfFameMyRankRequestMessage{});
  ShowCountdown();
}

void HallOfFameUI::AskForList() {
  list.isOpen = true;
  // Takes the countdown away until the new list brings its own time.
  refreshAt = -1;
  ShowPlaceholders();
}

void HallOfFameUI::ShowPlaceholders() {
  best.Show(std::vector<Row>{{1, "-"}, {2, "-"}, {3, "-"}});
  near.Show(std::vector<Row>{{0, "-"}});
}

void HallOfFameUI::ShowList(const HallOfFameResponseMessage& message) {
  list.isOpen = false;
  const auto rowsOf = [&](const std::optional<std::vector<HallOfFameEntry>>& entries) {
    std::vector<Row> rows;
    for (const auto& entry : entries.value_or(std::vector<HallOfFameEntry>()))
      rows.push_back(
          {entry.rank, entry.playerName.value_or(""), entry.amount, entry.rank == message.myRank});
    return rows;
  };
  const auto top = rowsOf(message.topEntries);
  if (!top.empty()) best.Show(top);  // else the places stay free
  near.Show(rowsOf(message.nearEntries));
  GetObject().GetBelow<ScrollView>(true)->SetPosition(1);
  // From remaining seconds to a moment on the local clock, so the countdown needs no more
  // messages.
  refreshAt = GetWorld().time + message.secondsUntilNextRefresh;
}

void HallOfFameUI::ShowCountdown() {
  // Rounded up, so 89.2 seconds left show as 90, which is "01:30", and "00:00" appears only when
  // the time is over. There it stays: reaching zero doesn't ask for a new list. -1 stands for no
  // known time and shows the plain caption.
  const int seconds =
      refreshAt < 0 ? -1 : int(std::ceil(std::max(refreshAt - GetWorld().time, 0.0)));
  // Runs each frame, but writes the text only when the second has changed.
  if (std::exchange(shownSeconds, seconds) == seconds) return;
  const std::string left =
      Concat(FormatPadded(seconds / 60, 2), ':', FormatPadded(seconds % 60, 2));
  const Element panel(GetObject());
  panel("FLbl").Say(seconds < 0 ? "Filter" : Concat("Filter (update in ", AsWritten(left), ")"));
}

static std::string Amount(int64_t value) { return AsWritten(FormatGrouped(value)); }

static std::string Who(const HallOfFameEntry& entry) {
  return AsWritten(Concat('#', entry.rank, ' ', entry.playerName.value_or("")));
}

// A rank of 0 or less means that nobody stands there, which shows as a dash.
static std::string Describe(const char* caption, const HallOfFameEntry& entry) {
  if (entry.rank <= 0) return Concat(caption, "\n-");
  return Concat(caption, '\n', Who(entry), '\n', Amount(entry.amount), " points");
}

void HallOfFameUI::ShowOwnRank(const HallOfFameMyRankResponseMessage& message) {
  ownRank.isOpen = false;
  const Element page = Element(GetObject())("Standing");
  // Without a rank the whole page is hidden, and its texts keep their old contents unseen.
  page.Show(message.myRank > 0);
  if (message.myRank <= 0) return;

  page("TotPts").Say(Concat("Total points: ", Amount(message.totalPoints)));
  page("MyRk").Say(Concat("Rank: ", Amount(message.myRank)));
  page("MedalImg").Picture(MedalPicture(message.currentMedal));
  page("MedalLbl")
      .Say(message.currentMedal > 0 ? Concat("Medal ", Amount(message.currentMedal)) : "No Medal");
  page("FTxt").Write(message.formulaText.value_or(""));

  const HallOfFameEntry &ahead = message.prevEntry, &behind = message.nextEntry;
  // The entry before the player's is the better one; if it has no rank, he leads. His own name and
  // medal then fill the place of the one ahead.
  const bool isFirst = ahead.rank <= 0;
  page("YRAhead").Say(isFirst ? "Ahead of you\nYou are first one\n" + Who(message.selfEntry)
                              : Describe("Ahead of you", ahead));
  page("YRAheadMedalImg").Picture(MedalPicture(isFirst ? message.currentMedal : ahead.medalIndex));
  page("YRNeedAhead")
      .Say(isFirst
               ? "You are first one."
               : Concat("Needed for next rank: ", Amount(message.pointsNeededForNextRank), " pts"));
  page("YRCurrent").Say(Describe("You", message.selfEntry));
  page("YRMedalImg").Picture(MedalPicture(message.currentMedal));
  page("YRBehind").Say(Describe("Behind you", behind));
  page("YRBehindMedalImg").Picture(MedalPicture(behind.medalIndex));
  page("YRNeedBehind")
      .Say(behind.rank > 0
               ? Concat("Lead over behind rank: ", Amount(message.pointsAheadOfBehind), " pts")
               : "No rank behind you.");

  page("BestRankTxt").Say(Concat("Highest Rank: ", AsWritten(Concat('#', message.bestRank))));
  page("BestRankDateTxt")
      .Say(Concat("Rank Achieved: ", AsWritten(message.bestRankDate.value_or("-"))));
  // The message brings the best rank without its medal, so the medal is worked out here by the
  // rule in HallOfFameSystem.
  page("BestRankMedalImg")
      .Picture(MedalPicture(HallOfFameSystem::GetMedalForRank(message.bestRank)));
}
