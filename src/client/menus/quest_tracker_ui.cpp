/*
 * Keeps the list of running quests in the log window up to date. The first toggle finds the window
 * and sets up the rows; before that, and while the window is closed, updates do nothing. While it
 * is open, each update compares the player's progress and language with the copies last drawn, and
 * only a difference makes Describe build the entries anew. What changed while the window was
 * closed is therefore drawn at the first update after it opens.
 */
#include "client/menus/quest_tracker_ui.h"

#include "client/kit/window.h"
#include "client/menus/quest_texts.h"
#include "client/shell/localization_manager.h"
#include "engine/text.h"
#include "engine/ui/operation.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/text.h"
#include "net/net_identity.h"
#include "net/network.h"

using namespace QuestTexts;

static const Registered<QuestTrackerUI> registered;
static const OfferedOperation toggle("QuestTrackerUI.TogglePanel", &QuestTrackerUI::TogglePanel);

static std::string T(std::string_view english) { return LocalizationManager::T(english); }

void QuestTrackerUI::TogglePanel() {
  if (!window) {
    const Element panel(GetWorld().FindAny("QuestTrackerPanel", true));
    window = panel.Get<Window>();
    // The window stays unset here, so the next toggle searches again.
    if (!window) return;
    entries.Setup(panel("Content"), "QuestEntry", &Entry::questIndex,
                  [](const Element& row, const Entry& entry) {
                    // The halves are told apart by position: child 0 is where the quest was taken,
                    // child 1 where it is handed in. Both have an "Icon" and a "Sub", so each
                    // lookup must start from its half and not from the row.
                    const auto& sides = row("TopRow").Get()->Children();
                    const Element taken(sides[0]), handedIn(sides[1]);
                    taken("Icon").Picture(entry.giver);
                    taken("Title").Get<Text>()->SetText(entry.title);
                    taken("Sub").Get<Text>()->SetText(entry.objectives);
                    handedIn("Icon").Picture(entry.taker);
                    handedIn("Sub").Write(entry.handInMapId);
                  });
  }
  window->Toggle();
  window->GetObject().GetBelow<ScrollView>(true)->SetPosition(1);
}

void QuestTrackerUI::OnUpdate() {
  if (!window || !window->IsOpen()) return;
  const NetIdentity* player = LocalPlayer();
  const auto* quests = player ? player->Get<QuestManager>() : nullptr;
  if (!quests) return;
  const std::string& spoken = LocalizationManager::EnsureExists().CurrentLanguage();
  // The entries hold text that is already translated, so a new language alone must rebuild them.
  if (quests->progress.Items() == shown && language == spoken) return;
  shown = quests->progress.Items();
  language = spoken;

  std::vector<Entry> running;
  // Progress and quests are matched by index, and the loop ends with the shorter list: of 12
  // progress entries for 10 quests, the last two are skipped. The index also becomes the key of
  // the row.
  for (int i = 0; i < int(shown.size()) && i < quests->QuestCount(); ++i)
    if (shown[i].state == int(QuestState::InProgress) ||
        shown[i].state == int(QuestState::ReadyToClaim))
      running.push_back(Describe(i, quests->Quests()[i], shown[i]));
  entries.Show(running);
}

QuestTrackerUI::Entry QuestTrackerUI::Describe(int questIndex, const QuestData& quest,
                                               const QuestProgress& progress) const {
  // Also used as the taker below, since a quest without a delivery place ends with the captain who
  // gave it.
  const Sprite giver = Captain(quest.takeMapId, quest.captainImageResource);
  Entry entry{.questIndex = questIndex,
              .title = T(quest.questTitle),
              .handInMapId = quest.HandInMapId(),
              .giver = giver,
              .taker = quest.HasDeliverLocation()
                           ? Captain(quest.deliverMapId, quest.deliverCaptainImageResource)
                           : giver};
  // The mark is put before the title only after the title was translated, so it isn't part of the
  // phrase that is looked up.
  if (quest.isTrial) entry.title = Coloured(amber, T("? Trial")) + "  " + entry.title;
  // Once the quest can be claimed, the objectives give way to one green line that says whom to go
  // to.
  if (progress.state == int(QuestState::ReadyToClaim)) {
    const std::string& captain =
        quest.HasDeliverLocation() ? quest.deliverCaptainName : quest.captainName;
    entry.objectives = Coloured(green, T(Concat("Deliver to ", AsWritten(captain), " - Map ",
                                                AsWritten(quest.HandInMapId()))));
  } else {
    // Without a restriction to some map, the map where the quest was taken is named.
    const std::string& map =
        quest.HasObjectiveMapRestriction() ? quest.objectiveMapId : quest.takeMapId;
    entry.objectives = Objectives(quest, progress) + "\n" + T("- Map " + AsWritten(map));
  }
  return entry;
}
