/*
 * Shows what a quest giver has for the local player and answers clicks on him. OnUpdate runs
 * Refresh at most ten times a second; it asks the player's QuestManager for a choice on this map,
 * turns that into a sign and a range flag, and touches the pictures only when these change. A
 * click refreshes first, then opens the dialog or shows a line that tells why not. Hut and sign
 * come from OnCreate, and the other methods rely on them.
 */
#include "quests/quest_island_icon.h"

#include <algorithm>

#include "client/hud/reward_notification_ui.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "net/network.h"
#include "quests/quest_manager.h"
#include "quests/quest_npc_ui.h"
#include "world/map_zone_manager.h"

static const Registered<QuestIslandIcon> registered;

static constexpr double refreshPeriod = 0.1, clickPause = 0.5;
// Indexed by Sign, so it has to keep the order of that enum.
static constexpr const char* signPictures[] = {"questreadyorno/5", "questreadyorno/1",
                                               "questreadyorno/4", "questreadyorno/3"};
static constexpr Vec3 signPlace{2, 0, 0}, signScale{1.2f, 1.2f, 1.2f};

void QuestIslandIcon::Fields(FieldVisitor& field) {
  field("mapId", mapId);
  field("activationDistance", activationDistance);
  field("inRangeColor", inRangeColor);
  field("outOfRangeColor", outOfRangeColor);
}

void QuestIslandIcon::OnCreate() {
  hut = GetObject().GetBelow<SpriteRenderer>(true);
  if (GetWorld().headless || !hut) return SetEnabled(false);
  // Set by hand to fit isInRange, which starts as false: Refresh tints only on a change.
  hut->SetTint(outOfRangeColor);
  Object& sign = GetWorld().Create("QuestStatus", &GetObject());
  sign.SetLocalPosition(signPlace);
  sign.SetLocalScale(signScale);
  signpost = &sign.Add<SpriteRenderer>();
  signpost->SetOrder(hut->Order() + 1);
}

void QuestIslandIcon::OnUpdate() {
  if (GetWorld().time < nextRefresh) return;
  nextRefresh = GetWorld().time + refreshPeriod;
  Refresh();
}

bool QuestIslandIcon::IsInReachOf(const Object& player) const {
  return Distance(player.Position().XY(), GetObject().Position().XY()) <= activationDistance;
}

static bool Covers(const SpriteRenderer& picture, Vec2 place) {
  const Bounds bounds = picture.WorldBounds();
  // The depth is taken from the picture itself, so only x and y decide.
  return bounds.Contains(Vec3(place, bounds.center.z));
}

bool QuestIslandIcon::IsAt(Vec2 place) const {
  return Covers(*hut, place) || (isInRange && IsSignAt(place));
}

bool QuestIslandIcon::IsSignAt(Vec2 place) const {
  return shownSign != Sign::Nothing && Covers(*signpost, place);
}

void QuestIslandIcon::Refresh() {
  const NetIdentity* player = LocalPlayer();
  const auto* quests = player ? player->Get<QuestManager>() : nullptr;
  if (!quests) return;
  const auto choice = quests->TryGetQuestChoiceForMap(mapId);
  // std::max relies on the enum running up to the most urgent: a normal quest to hand in elsewhere
  // (1) and a trial to act on (3) give ActNow.
  ShowSign(std::max(SignFor(*quests, choice.normalQuestIndex),
                    SignFor(*quests, choice.trialQuestIndex)));

  const bool wasInRange = isInRange;
  isInRange =
      choice && MapZoneManager::LocalPlayerMapId() == mapId && IsInReachOf(player->GetObject());
  if (isInRange == wasInRange) return;
  hut->SetTint(isInRange ? inRangeColor : outOfRangeColor);
  if (!isInRange && dialog && dialog->IsVisibleForMap(mapId)) dialog->HideQuest();
}

QuestIslandIcon::Sign QuestIslandIcon::SignFor(const QuestManager& quests, int questIndex) const {
  if (questIndex < 0) return Sign::Nothing;
  // The choice holds only quests offered on this map, so one that is not in progress can be taken
  // or claimed right here.
  if (quests.GetQuestState(questIndex) != int(QuestState::InProgress)) return Sign::ActNow;
  return quests.Quests()[questIndex].HandInMapId() == mapId ? Sign::HandInHereLater
                                                            : Sign::HandInElsewhere;
}

void QuestIslandIcon::ShowSign(Sign sign) {
  // At first shownSign already says Nothing though no picture is loaded, hence the look at the
  // sprite.
  if (signpost->GetSprite() && sign == shownSign) return;
  shownSign = sign;
  signpost->SetSprite(Sprites::Load(signPictures[int(sign)]));
}

bool QuestIslandIcon::TryHandleClickFromWorldInput() {
  if (QuestNpcUI::IsPointerInsideOpenPanel() || !clicks.TryBegin(clickPause)) return true;
  // The range flag may be up to refreshPeriod old; the click is judged by where the ship is now.
  Refresh();
  auto& quests = *LocalPlayer()->Get<QuestManager>();
  const auto choice = quests.TryGetQuestChoiceForMap(mapId);
  const auto [normal, trial] = choice;
  if (!dialog) dialog = QuestNpcUI::CreateInstance();
  // Asked before the distance, because isInRange is false as well when there is no choice.
  if (!choice)
    RewardNotificationUI::ShowLine("No quest here now.");
  else if (!isInRange)
    RewardNotificationUI::ShowLine("Sail closer.");
  else if (dialog)
    dialog->ShowQuest(quests, normal >= 0 ? normal : trial, mapId);
  else
    LogError("The scene has no QuestLogCanvas: there is no dialog with quest givers.");
  return true;
}
