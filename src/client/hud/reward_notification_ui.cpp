/*
 * Shows short lines under the view's upper edge and lets them slide, fade and go. The static
 * functions put a reward into words and end in ShowGlitterReward or ShowLine, which make sure of
 * the one instance, hand the text to AddLine and log it. The handlers that OnCreate registers for
 * the server's messages take the same path. OnUpdate then moves and ages what AddLine has put into
 * `lines`, whose order, the oldest first, End relies on.
 */
#include "client/hud/reward_notification_ui.h"

#include <algorithm>
#include <cmath>

#include "client/hud/lookbook_ui.h"
#include "client/hud/top_of_view.h"
#include "client/shell/localization_manager.h"
#include "combat/user_sunk_effect.h"
#include "engine/numbers.h"
#include "engine/scene.h"
#include "engine/text.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/net_identity.h"
#include "net/record.h"
#include "protocol/notice_messages.h"

static const Registered<RewardNotificationUI> registered;
static const StartupFunction atStart(StartupFunction::AfterScene, 0,
                                     &RewardNotificationUI::EnsureExists);
static const PerWorld<Ref<RewardNotificationUI>> instance;

static constexpr float secondsShown = 3.5f, secondsFading = 0.8f;
static constexpr float lineHeight = 27, fontSize = 22.5f;
static constexpr float distanceFromTop = 96;  // below the bar for a jump

void RewardNotificationUI::EnsureExists() {
  World& world = World::Current();
  // A headless world gets no instance, which is why the callers look at Instance() again after
  // this.
  if (*instance || world.headless) return;
  Object& object = world.Create("RewardNotificationUI");
  object.survivesSceneChange = true;
  *instance = object.Add<RewardNotificationUI>();
}

RewardNotificationUI* RewardNotificationUI::Instance() { return instance->Get(); }

void RewardNotificationUI::OnCreate() {
  auto& canvas = GetObject().Add<Canvas>();
  canvas.order = 500;
  canvas.match = 1;
  canvas.takesPointer = false;
  container = GetWorld().Create("RewardNotifContainer", &GetObject()).Add<RectTransform>();
  // The pivot is the middle of the upper edge, the point that HangFromView places; the lines hang
  // down from there.
  container->SetPivot({0.5f, 1});
  container->SetSizeDelta({700, 400});

  NetClient& client = NetClient::Current();
  client.Handle<PvpKillMessage>(*this, [](auto& message) {
    // The message's texts are optional; a missing one is treated as empty.
    ShowPvpKill(message.victimName.value_or(""), message.battlePoints);
    if (NetIdentity* ship = LocalPlayer()) UserSunkEffect::Spawn(ship->GetObject());
  });
  client.Handle<AdmiralSpawnAnnouncementMessage>(*this, [](auto& message) {
    const std::string name = message.admiralName.value_or(""), map = message.mapId.value_or("");
    // A blank map gives "at the map", "TropicalMap" gives "at Tropical Map", and an id such as "3"
    // gives "at Map 3".
    const std::string place = IsBlank(map)           ? "the map"
                              : map == "TropicalMap" ? "Tropical Map"
                                                     : "Map " + AsWritten(map);
    const std::string admiral = IsBlank(name) ? "Admiral" : name;
    ShowLine(Concat("Admiral ", AsWritten(admiral), " has been spawned at ", place, "."));
  });
  client.Handle<WebShopRewardMessage>(*this, [](auto& message) {
    ShowShopReward(message.rewardType.value_or(""), message.rewardAmount, message.sku.value_or(""));
  });
}

// Like a name, the number goes in as written when AddLine has the whole line translated.
static std::string Amount(int value) { return AsWritten(FormatGrouped(value)); }

// "1,250 gold 40 pearls" after some words; nothing if there is none of either.
static std::string WithReward(const char* words, int gold, int pearls) {
  // Each part brings its own leading space. " You receive" with 1250 gold and 0 pearls becomes "
  // You receive 1,250 gold"; with neither, the words are dropped too, so the caller's sentence
  // ends before them.
  std::string text;
  if (gold > 0) text += Concat(" ", Amount(gold), " gold");
  if (pearls > 0) text += Concat(" ", Amount(pearls), " pearls");
  return text.empty() ? "" : words + text;
}

static void ShowExperience(int exp) {
  if (exp > 0)
    RewardNotificationUI::ShowGlitterReward(
        Concat("You receive ", Amount(exp), " experience points"));
}

void RewardNotificationUI::ShowGlitterReward(const std::string& text) {
  EnsureExists();
  if (!Instance()) return;
  Instance()->AddLine(text);
  LookbookUI::LogLoot(text);
}

void RewardNotificationUI::ShowQuestReward(int gold, int pearls, int exp,
                                           const std::string& questMessage) {
  // Experience has a line of its own. It is added first, so the quest's line comes to stand above
  // it.
  ShowExperience(exp);
  ShowGlitterReward((IsBlank(questMessage) ? "Quest Complete!" : questMessage) +
                    WithReward(" You receive", gold, pearls));
}

// A ship's name without its tags and the bracketed word in front: "<b>[Boss]</b> Saltfang".
static std::string BareName(const std::string& name) {
  // The loop leaves "[Boss] Saltfang" of the example. "] " is found at 5, so the name starts at 7:
  // "Saltfang".
  std::string bare;
  bool isInTag = false;
  for (char c : name) {
    if (c == '<') isInTag = true;
    if (!isInTag && c != '>') bare += c;
    if (c == '>') isInTag = false;
  }
  // A name made of tags alone is kept with them, and an empty one becomes "NPC". So `bare` has a
  // first character to look at below.
  if (bare.empty()) bare = name.empty() ? "NPC" : name;
  const size_t end = bare.find("] ");
  // The first "]" must be the one before the space: "[A]x] B" stays whole. Without any "]" both
  // searches give npos and are equal, hence the last test.
  const bool hasTag = bare[0] == '[' && end == bare.find(']') && end != bare.npos;
  // "[Boss] " with nothing behind it stays whole, so that the name does not become empty.
  return hasTag && end + 2 < bare.size() ? bare.substr(end + 2) : bare;
}

void RewardNotificationUI::ShowNpcReward(int gold, int pearls, int exp, const std::string& npcName,
                                         bool isKiller) {
  ShowExperience(exp);
  // The killer reads "You have sunk Saltfang, and receive 1,250 gold", a helper "You have
  // contributed, and receive 1,250 gold". Without gold and pearls the line stops before the comma.
  ShowGlitterReward((isKiller ? "You have sunk " + AsWritten(BareName(npcName))
                              : std::string("You have contributed")) +
                    WithReward(", and receive", gold, pearls));
}

void RewardNotificationUI::ShowPvpKill(const std::string& victimName, int bpGained) {
  // No battle points, no line for them; the victory itself is told in any case and, added last,
  // stands on top.
  if (bpGained > 0) ShowGlitterReward(Concat("You received ", Amount(bpGained), " battle points!"));
  ShowGlitterReward(Concat("You have sunk ", AsWritten(victimName), "!"));
}

static std::string PackageName(const std::string& rewardType, int amount, const std::string& sku) {
  // A known sku decides before the type and the amount are looked at.
  if (sku == "pearls_50000") return Amount(50000) + " Pearls";
  if (sku == "flares_50000") return Amount(50000) + " Flares";
  if (sku == "premium_31d") return "Premium 1 Month";
  if (rewardType == "pearls") return Amount(amount) + " Pearls";
  if (rewardType == "flares") return Amount(amount) + " Flares";
  if (rewardType == "premium_days") {
    // 28 to 31 days count as a month. Otherwise 7 gives "Premium 7 Days" and 1 gives "Premium 1
    // Day".
    if (amount >= 28 && amount <= 31) return "Premium 1 Month";
    return Concat("Premium ", Amount(amount), amount == 1 ? " Day" : " Days");
  }
  return IsBlank(rewardType) ? "shop" : AsWritten(rewardType);
}

void RewardNotificationUI::ShowShopReward(const std::string& rewardType, int rewardAmount,
                                          const std::string& sku) {
  // An amount of 0 or less shows nothing, even with a known sku.
  if (rewardAmount > 0)
    ShowGlitterReward(Concat("You have successfully purchased the ",
                             PackageName(rewardType, rewardAmount, sku), " package."));
}

void RewardNotificationUI::ShowLine(const std::string& text, const Color& color) {
  EnsureExists();
  if (!Instance()) return;
  Instance()->AddLine(text, color);
  LookbookUI::LogAnnouncement(text);
}

void RewardNotificationUI::AddLine(const std::string& text, const Color& color) {
  // Only the targets move here; OnUpdate lets the lines slide after them. With three lines the
  // targets are -54, -27 and 0, the new one starting at 0.
  for (Line& line : lines) line.targetY -= lineHeight;
  Object& object = GetWorld().Create("RewardLine", &container->GetObject());
  auto& place = object.Add<RectTransform>();
  // Anchored to both upper corners, the line is as wide as the container, and its y counts from
  // the container's upper edge.
  place.SetAnchors({0, 1}, {1, 1});
  place.SetPivot({0.5f, 1});
  place.SetSizeDelta({0, lineHeight});
  auto& label = object.Add<Text>();
  label.SetStyle({.size = fontSize, .wrap = false, .tags = false, .align = TextAlign::Center});
  label.SetText(LocalizationManager::T(text));
  label.color = color;
  object.Add<Outline>().color.a = 0.8f;
  // Adding at the back keeps the oldest in front, which is also the lowest on the screen.
  lines.push_back({place, object.Add<CanvasGroup>()});
}

float RewardNotificationUI::End() const {
  // y is 0 or negative. With two lines at rest the oldest is at -27, which gives 96 + 27 + 27 =
  // 150. It follows the line's present place, not its target, so what is put below moves along
  // with it.
  return distanceFromTop + (lines.empty() ? 0 : lineHeight - lines.front().y);
}

void RewardNotificationUI::OnUpdate() {
  // Done on each update, because the view and the screen may change their size.
  HangFromView(*container, distanceFromTop);
  const auto seconds = float(GetWorld().deltaTime);
  std::erase_if(lines, [&](Line& line) {
    // The line's object is already gone, so there is nothing left to move or destroy.
    if (!line.place) return true;
    line.age += seconds;
    if (line.age >= secondsShown) {
      GetWorld().Destroy(&line.place->GetObject());
      return true;
    }
    const float way = line.targetY - line.y;
    // Goes a part of the remaining way: an update of 0.05 s covers 40 percent, 10.8 of 27. The
    // limit of 1 keeps a long update from overshooting, and the last half unit is taken at once.
    line.y += std::abs(way) > 0.5f ? way * std::min(8 * seconds, 1.f) : way;
    line.place->SetAnchoredPosition({0, line.y});
    // Full until 2.7 s, where the quotient falls below 1; with 0.4 s left the line is half
    // transparent.
    line.group->alpha = std::min((secondsShown - line.age) / secondsFading, 1.f);
    return false;
  });
}
