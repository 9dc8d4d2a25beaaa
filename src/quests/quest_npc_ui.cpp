/*
 * Draws the captain's dialog from a snapshot of the quest and sends the player's orders to the
 * server. ShowQuest stores which quest is meant, takes a View with Look and lets Fill draw it.
 * OnUpdate takes a new View each frame and draws again only if it differs, so whatever affects the
 * picture has to be part of View. Order blocks further orders until the quest's state changes or
 * two seconds have passed. The buttons are just a guide, as the server checks every order itself.
 */
#include "quests/quest_npc_ui.h"

#include "client/kit/window.h"
#include "client/menus/quest_texts.h"
#include "client/shell/localization_manager.h"
#include "client/view/mobile_input.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/rect_transform.h"
#include "engine/ui/text.h"
#include "engine/world.h"
#include "world/map_zone_manager.h"

using namespace QuestTexts;

static const Registered<QuestNpcUI> registered;

static constexpr double longestAnswer = 2;  // seconds; refusals are silent

static std::string T(std::string_view english) { return LocalizationManager::T(english); }

QuestNpcUI* QuestNpcUI::CreateInstance() { return World::Current().FindFirst<QuestNpcUI>(true); }

bool QuestNpcUI::IsPointerInsideOpenPanel() {
  const QuestNpcUI* dialog = CreateInstance();
  // IsVisibleForMap also checks that the window exists, so it has to come before the window is
  // used.
  return dialog && dialog->IsVisibleForMap("") &&
         dialog->window->Get<RectTransform>()->Contains(MobileInput::PointerPosition());
}

void QuestNpcUI::OnCreate() {
  const Element panel = Element(GetObject())("QuestPanel");
  window = panel.Get<Window>();
  panel("Accept questBtn").Click(*this, [this] {
    Order([this] { quests->CmdAcceptQuest(questIndex); });
  });
  panel("Redeem rewardBtn").Click(*this, [this] {
    Order([this] { quests->CmdClaimReward(questIndex); });
  });
  panel("Cancel questBtn").Click(*this, [this] {
    Order([this] { quests->CmdAbandonQuest(questIndex); });
  });
  // The hint captures by value and so owns its copy of the reward, which may be gone when the hint
  // is shown.
  const auto fill = [](const Element& slot, const Reward& reward) {
    const Sprite icon = Sprites::Load("quest/" + reward.icon);
    slot("Icon").Picture(icon);
    slot("Amount").Say(reward.amount);
    slot.Hint([=] { return Tip{reward.name, "", icon}; });
  };
  questRewards.Setup(panel("QuestContent")("RewardIcons"), "Reward", &Reward::icon, fill);
  trialRewards.Setup(panel("TrialContent")("RewardIcons"), "Reward", &Reward::icon, fill);
}

void QuestNpcUI::ShowQuest(QuestManager& manager, int index, const std::string& map) {
  if (!window || index < 0 || index >= manager.QuestCount()) return;
  quests = manager;
  questIndex = index;
  mapId = map;
  // Look reads the quest, its index and this deadline, so all are set before it. Zero drops a wait
  // left over from the quest shown before.
  answerDue = 0;
  view = Look();
  Fill();
  window->Open();
}

void QuestNpcUI::HideQuest() {
  if (window) window->Close();
}

bool QuestNpcUI::IsVisibleForMap(const std::string& map) const {
  return window && window->IsOpen() && (map.empty() || map == mapId);
}

void QuestNpcUI::OnUpdate() {
  if (!IsVisibleForMap("")) return;
  const std::string& here = MapZoneManager::LocalPlayerMapId();
  // An empty map id on either side means that the place is not known, and the dialog then stays
  // open.
  const bool hasLeft = !mapId.empty() && !here.empty() && here != mapId;
  // The manager can vanish while the dialog is open; this has to be caught before Look uses it.
  if (!quests || hasLeft) return HideQuest();
  View now = Look();
  if (now == view) return;
  // A new state is the server's answer and ends the wait; a mere change in the counts does not.
  // The snapshot was taken while the deadline still stood, so its flag is cleared as well, or the
  // buttons would be drawn as blocked once more.
  if (now.progress.state != view.progress.state) {
    answerDue = 0;
    now.isWaiting = false;
  }
  view = std::move(now);
  Fill();
}

QuestNpcUI::View QuestNpcUI::Look() const {
  // The progress values are given by position and must follow the order of the fields in
  // QuestProgress. Language is included so that switching it redraws the texts, and isWaiting so
  // that the buttons come back when the deadline passes without an answer.
  return {
      .progress = {quests->GetQuestState(questIndex), quests->GetQuestKills(questIndex),
                   quests->GetQuestKills2(questIndex), quests->GetQuestCollects(questIndex),
                   quests->GetQuestDamage(questIndex)},
      .isUnlocked = quests->IsQuestUnlocked(questIndex),
      .hasRoom = Quest().isTrial ? !quests->HasActiveTrial() : quests->CanAcceptMoreNormalQuests(),
      .isWaiting = GetWorld().time < answerDue,
      .language = LocalizationManager::EnsureExists().CurrentLanguage()};
}

void QuestNpcUI::Order(const std::function<void()>& command) {
  // An order given at time 10 sets the deadline to 12; clicks before that are dropped, not queued.
  if (!quests || GetWorld().time < answerDue) return;
  answerDue = GetWorld().time + longestAnswer;
  command();
}

void QuestNpcUI::Fill() {
  // Indexed by the number of the state, so the order must match QuestState.
  static constexpr const char* states[] = {"Available", "In Progress", "Ready to claim",
                                           "Completed"};
  const QuestData& quest = Quest();
  const Element panel(window->GetObject());
  panel("QuestContent").Show(!quest.isTrial);
  panel("TrialContent").Show(quest.isTrial);
  // Both pages have elements of the same names, so the lines below fill whichever one is shown.
  const Element page = panel(quest.isTrial ? "TrialContent" : "QuestContent");

  const Sprite giver = Captain(quest.takeMapId, quest.captainImageResource);
  // On the map of delivery the receiving captain speaks. A quest taken on 3-2 and delivered on 3-1
  // shows the second captain's name and portrait if opened on 3-1, and the first one's on 3-2.
  const bool isTaker = quest.HasDeliverLocation() && mapId == quest.deliverMapId;
  const Sprite taker = quest.HasDeliverLocation()
                           ? Captain(quest.deliverMapId, quest.deliverCaptainImageResource)
                           : giver;
  page("CaptainName").Write(isTaker ? quest.deliverCaptainName : quest.captainName);
  page("TakeCaptainImage").Picture(isTaker ? taker : giver);
  page("QuestTakeIcon").Picture(giver);
  page("DeliverCaptainImage").Picture(taker);
  page("TakeMapLabel").Say(quest.questTitle);
  const std::string way =
      T(Concat("Level ", AsWritten(Concat(quest.questLevel)), ": ", AsWritten(quest.takeMapId),
               " to ", AsWritten(quest.HandInMapId())));
  page("DeliverMapLabel").Write(T(states[view.progress.state]) + "\n" + way);
  page("QuestInfo").Get<Text>()->SetText(Details());
  page("QuestStory").Say(quest.storyText.empty() ? quest.questDescription : quest.storyText);

  const std::vector<Reward> rewards = Rewards();
  page("RewardHeading").Show(!rewards.empty());
  (quest.isTrial ? trialRewards : questRewards).Show(rewards);
  FillButtons();
}

void QuestNpcUI::FillButtons() {
  const QuestData& quest = Quest();
  const auto state = QuestState(view.progress.state);
  const bool isRunning = state == QuestState::InProgress || state == QuestState::ReadyToClaim;
  // A dialog opened without a map does not restrict the place; the server still does.
  const auto isHere = [&](const std::string& map) { return mapId.empty() || mapId == map; };
  const Element panel(window->GetObject());
  // A rewarded quest also shows this button, but does not allow it.
  panel("Accept questBtn")
      .Show(!isRunning)
      .Allow(state == QuestState::Available && view.isUnlocked && view.hasRoom && !view.isWaiting &&
             isHere(quest.takeMapId));
  panel("Redeem rewardBtn")
      .Show(isRunning)
      .Allow(state == QuestState::ReadyToClaim && !view.isWaiting && isHere(quest.HandInMapId()));
  panel("Cancel questBtn").Show(isRunning).Allow(!view.isWaiting);
}

std::string QuestNpcUI::Details() const {
  const QuestData& quest = Quest();
  std::string text = quest.isTrial ? Coloured(amber, T("LEVEL UP EXAM")) + "\n" : "";
  text += "<b><size=125%>" + T(quest.questTitle) + "</size></b>\n\n";

  const auto state = QuestState(view.progress.state);
  // The cases run from the strongest obstacle down, and each returns a finished text. A locked
  // quest thus gives its lock reason even when the slots are full too. Only a quest that can be
  // taken or is in progress gets as far as the objectives.
  if (state == QuestState::Available && !view.isUnlocked)
    return text + Coloured(red, T(quest.isTrial ? "Trial Locked!" : "Quest Locked!") + "\n" +
                                    T(quests->GetQuestLockReason(questIndex)));
  if (state == QuestState::Available && !view.hasRoom)
    return text + Coloured(amber, T("Your normal quest slots are full!") + "\n" +
                                      T("Finish or abandon one quest first."));
  if (state == QuestState::Rewarded)
    return text + Coloured(green, T(quest.isTrial ? "Trial Completed!" : "Quest Completed!"));
  if (state == QuestState::ReadyToClaim) {
    text += Coloured(green, T("COMPLETED!") + " " +
                                (quest.HasDeliverLocation()
                                     ? T(Concat("Deliver to ", AsWritten(quest.deliverCaptainName),
                                                " in Map ", AsWritten(quest.deliverMapId), "."))
                                     : T("Claim your reward.")));
    return quest.isTrial ? text + "\n" + Coloured(amber, "★ " + T("Level Up!") + " ★") : text;
  }

  text += "<b>" + T("Objective") + "</b>\n";
  if (state == QuestState::Available && quest.requiredExp > 0)
    text += Coloured(amber, T("Required EXP:") + " " + FormatGrouped(quest.requiredExp)) + "\n";
  text += Objectives(quest, view.progress);
  if (state == QuestState::InProgress && mapId == quest.HandInMapId())
    text += "\n<i>" + T("Complete objectives and return here to deliver.") + "</i>";
  return text;
}

std::vector<QuestNpcUI::Reward> QuestNpcUI::Rewards() const {
  const QuestData& quest = Quest();
  // A quest that cannot be taken now promises nothing; the empty list also hides the heading in
  // Fill.
  if (view.progress.state == int(QuestState::Available) && !(view.isUnlocked && view.hasRoom))
    return {};
  std::vector<Reward> rewards;
  // Amounts of zero get no row. The first quest of level 2 gives 60000 gold, 5000 experience,
  // 10000 pearls and 5000 flares, hence four rows in this order.
  const auto add = [&](const char* icon, int amount, const std::string& name) {
    if (amount > 0) rewards.push_back({icon, "x" + FormatGrouped(amount), name});
  };
  add("goldiconquest", quest.goldReward, "Gold");
  add("expiconquest", quest.expReward, "Experience points");
  add("pearlsiconquest", quest.pearlsReward, "Pearls");
  // Any other ammunition id is shown as explosive cannonballs, so a new kind needs a branch here.
  if (quest.rewardAmmoId == "ammo_flares")
    add("flaresiconquest", quest.rewardAmmoQuantity, "Flares");
  else if (!quest.rewardAmmoId.empty())
    add("explosiveiconquest", quest.rewardAmmoQuantity, "Explosive Cannonballs");
  if (quest.isTrial) rewards.push_back({"levelupiconquest", "Level Up", "Level Up"});
  return rewards;
}
