/*
 * Draws the islands tab from the last snapshot and sends the player's orders. RefreshTab turns the
 * snapshot into plain rows, which FillIsland and FillTower put on the page, and then
 * UpdateSelectedDetails describes the selected tower and sets which buttons may be pressed. It
 * runs on opening, on selecting, on new snapshots and about once a second while the tab is active,
 * so countdowns move between messages. The selection is an island id and a slot, not a pointer,
 * and so outlasts the replacement of a snapshot.
 */
#include <algorithm>

#include "client/kit/palette.h"
#include "client/view/world_health_bar.h"
#include "engine/clock.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/text.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"
#include "guilds/guild_island_spawner.h"
#include "guilds/guild_island_ui.h"
#include "guilds/guild_ui.h"
#include "guilds/tower_strength.h"
#include "net/net_client.h"
#include "net/record.h"
#include "protocol/guild_messages.h"

static constexpr int64_t hitShows = 3;  // seconds

// Texts are translated around their numbers.
static std::string Amount(int64_t value) { return AsWritten(FormatGrouped(value)); }

// Gives 45 as "45s" and 125 as two minutes and five seconds, the seconds padded to two places.
// There are no hours: 3700 has 61 minutes. A time already past shows as "0s", since the clock may
// run out before the next snapshot comes.
static std::string Duration(int64_t seconds) {
  if (seconds < 60) return AsWritten(Concat(std::max<int64_t>(seconds, 0), 's'));
  return AsWritten(Concat(seconds / 60, "m ", FormatPadded(seconds % 60, 2), 's'));
}

void GuildIslandUI::Build(Object& object) {
  tab = object;
  const Element page(object);
  notifyToggle = page("NotifyToggle").Get<Toggle>();
  // Taking off the former handler first keeps a second Build from making one change of the toggle
  // send two messages.
  notifyToggle->changed.Remove(*this);
  notifyToggle->changed.Add(
      *this, [](bool isOn) { NetClient::Current().Send(GuildIslandSetNotifyMessage{isOn}); });
  islands.Setup(page("List")("Content"), "Island", &Island::islandId,
                [this](const Element& row, const Island& island) { FillIsland(row, island); });
  page("BuildBtn").Click(*this, [this] { OrderForSelected(GuildIslandBuildTowerMessage{}); });
  page("RepairBtn").Click(*this, [this] { OrderForSelected(GuildIslandRepairMessage{}); });
  page("Upgrade2Btn").Click(*this, [this] {
    OrderForSelected(GuildIslandUpgradeMessage{.targetLevel = 2});
  });
  page("Upgrade3Btn").Click(*this, [this] {
    OrderForSelected(GuildIslandUpgradeMessage{.targetLevel = 3});
  });
  RefreshTab();
}

// The buttons supply only the kind of order; island and slot are filled in here at the moment of
// the click. M therefore needs the fields islandId and slot.
template <class M>
void GuildIslandUI::OrderForSelected(M order) {
  if (selectedIslandId.empty()) return;
  order.islandId = selectedIslandId;
  order.slot = selectedSlot;
  NetClient::Current().Send(order);
}

void GuildIslandUI::OnTabOpened() {
  NetClient::Current().Send(GuildIslandSubscribeMessage{true});
  // Before Build there is no toggle, and notification then counts as switched on.
  NetClient::Current().Send(GuildIslandSetNotifyMessage{!notifyToggle || notifyToggle->IsOn()});
  RefreshTab();
}

void GuildIslandUI::OnTabClosed() { NetClient::Current().Send(GuildIslandSubscribeMessage{false}); }

// Clocks run down without news from the server.
void GuildIslandUI::OnUpdate() {
  if (tab && tab->IsActive() && GetWorld().time >= nextRefresh) RefreshTab();
}

void GuildIslandUI::RefreshTab() {
  if (!tab) return;
  // Every refresh sets the next one a second later, so one caused by a click or a snapshot also
  // puts off the timed one.
  nextRefresh = GetWorld().time + 1;
  const int64_t now = UtcSeconds();
  std::vector<Island> shown;
  for (const auto& entry : lastSnapshot.islands.value_or(std::vector<GuildIslandEntry>())) {
    Island& island = shown.emplace_back(entry.islandId.value_or(""), entry.capturedAtUnix);
    // With nothing selected, the first island's slot 0 is taken. This must come before its towers
    // are copied, because isSelected is worked out from it.
    if (selectedIslandId.empty()) selectedIslandId = island.islandId, selectedSlot = 0;
    // A maximum of 0 is divided by as 1. A hit counts as fresh for three seconds inclusive: one at
    // second 100 still shows at 103 but not at 104.
    for (const auto& tower : entry.towers.value_or(std::vector<GuildIslandTowerEntry>()))
      island.towers.push_back(
          {.slot = tower.slot,
           .level = tower.level,
           .upgradeTargetLevel = tower.upgradeTargetLevel,
           .health = float(tower.hp) / float(std::max(tower.maxHp, 1)),
           .isAfloat = tower.alive && !tower.destroyed,
           .isRepairing = tower.repairing,
           .isUpgrading = tower.upgrading,
           .isHit = now - tower.lastDamageUnix <= hitShows,
           .isSelected = island.islandId == selectedIslandId && tower.slot == selectedSlot});
  }
  // The next snapshot that has islands then selects its first one afresh.
  if (shown.empty()) selectedIslandId.clear();
  islands.Show(shown);
  UpdateSelectedDetails();
}

void GuildIslandUI::FillIsland(const Element& row, const Island& island) {
  row("Id").Write(island.islandId);
  // A capture time below 1 means none is known, and a dash stands for it.
  row("Taken").Write(
      island.capturedAtUnix < 1 ? "—" : FormatLocalTime(island.capturedAtUnix, DateAndTime));
  // The id is copied into the handler, because the island belongs to a list that is gone once
  // RefreshTab returns, long before a click.
  row("RepairAll").Click(*this, [id = island.islandId] {
    NetClient::Current().Send(GuildIslandRepairAllMessage{id});
  });
  // The layout fixes how many cells a row has. Cells beyond the island's towers are hidden, and
  // towers beyond the cells are not drawn.
  const auto& cells = row("Towers").Get()->Children();
  for (size_t i = 0; i < cells.size(); ++i) {
    cells[i]->SetActive(i < island.towers.size());
    if (i < island.towers.size()) FillTower(cells[i], island.islandId, island.towers[i]);
  }
}

// As the tower stands in the sea.
static Sprite PictureOf(const std::string& islandId, uint8_t level) {
  // Stays empty when no spawner has this island id or it has no prefab for the level.
  Sprite picture;
  World::Current().ForEach<GuildIslandSpawner>([&](const GuildIslandSpawner& island) {
    const Object* tower =
        island.islandId == islandId ? island.GetTowerPrefabForLevel(level) : nullptr;
    if (tower) picture = tower->GetBelow<SpriteRenderer>(true)->GetSprite();
  });
  return picture;
}

void GuildIslandUI::FillTower(const Element& cell, const std::string& islandId, const Cell& tower) {
  // A place is in one of four states: a standing tower, a first tower being built (level 0 and
  // upgrading), a ruin (a level but not afloat) or empty. The larger of the present and target
  // level picks the image, so a standing level 2 tower on its way to 3 already shows the level 3
  // picture, and a first building shows its target faded.
  const bool isStanding = tower.level > 0 && tower.isAfloat;
  const bool isBuilt = tower.level == 0 && tower.isUpgrading;
  Sprite picture;  // none of an empty place
  if (isStanding || isBuilt)
    picture = PictureOf(islandId, std::max(tower.level, tower.upgradeTargetLevel));
  else if (tower.level > 0)
    picture = Sprites::Load("Towers/ruin");
  cell("Icon").Picture(picture).Get<Image>()->color.a = isBuilt ? 0.35f : 1;
  cell("Lbl").Write(Concat(tower.slot + 1));
  cell.Select(tower.isSelected).Click(*this, [this, islandId, slot = tower.slot] {
    SelectTower(islandId, slot);
  });
  cell("Hit").Show(tower.isHit);
  cell("Repair").Show(tower.isRepairing);
  cell("Upgrade").Show(tower.isUpgrading);
  cell("Bar").Show(isStanding);
  const Element fill = cell("Fill");
  // The right anchor is the share of health, so 0.25 fills a quarter of the bar's width.
  fill.Get<RectTransform>()->SetAnchors({0, 0}, {tower.health, 1});
  fill.Get<Image>()->color = WorldHealthBar::GetHealthColor(tower.health);
  // The marks add up: level 2 shows the first and second, level 0 none.
  for (int level = 1; level <= 3; ++level) cell(Concat("Level", level)).Show(tower.level >= level);
}

void GuildIslandUI::SelectTower(const std::string& islandId, uint8_t slot) {
  selectedIslandId = islandId;
  selectedSlot = slot;
  RefreshTab();
}

// Returns a pointer into lastSnapshot, good only until the next snapshot replaces it, and null
// when the island or slot is not there. The slot serves as the index into the towers, which relies
// on their being listed by slot from 0.
const GuildIslandTowerEntry* GuildIslandUI::SelectedTower() const {
  if (!lastSnapshot.islands) return nullptr;
  const auto island = std::ranges::find(*lastSnapshot.islands, selectedIslandId,
                                        [](auto& entry) { return entry.islandId.value_or(""); });
  if (island == lastSnapshot.islands->end() || !island->towers ||
      selectedSlot >= island->towers->size())
    return nullptr;
  return &(*island->towers)[selectedSlot];
}

void GuildIslandUI::UpdateSelectedDetails() {
  // Needs a tab that exists; RefreshTab returns early without one.
  const Element page = Element(*tab)("Details");
  const GuildIslandTowerEntry* selected = SelectedTower();
  // With no selection a default entry takes the tower's place, so the bar and the button rules
  // below need no null checks of their own; `isIdle` then keeps the buttons off.
  const GuildIslandTowerEntry tower = selected ? *selected : GuildIslandTowerEntry();
  const int64_t rebuildWait = tower.rebuildAvailableUnix - UtcSeconds();
  const int64_t toSecond = lastSnapshot.level2UpgradePearlsCost,
                toThird = lastSnapshot.level3UpgradePearlsCost;

  const float health = float(std::max(tower.hp, 0)) / float(std::max(tower.maxHp, 1));
  page("HpBarFill").Get<RectTransform>()->SetAnchors({0, 0}, {std::min(health, 1.f), 1});
  page("HpBarFill").Get<Image>()->color = WorldHealthBar::GetHealthColor(health);
  if (selected) {
    page("SelectedTitle")
        .Say(Concat("Island ", AsWritten(selectedIslandId), " - Tower ",
                    AsWritten(Concat(tower.slot + 1))));
    page("HpLine").Say(Concat("HP: ", Amount(std::max(tower.hp, 0)), " / ", Amount(tower.maxHp)));
    page("CurrentTxt").Say(Describe(tower, rebuildWait));
    page("ChangeTxt").Say(Preview(tower));
    page("ChangeCostsTxt").Say(Concat("L2 ", Amount(toSecond), "   L3 ", Amount(toThird)));
    page("BuildBtn")("Text").Say(BuildText(tower, rebuildWait));
    page("RepairBtn")("Text").Say(
        Concat("Repair (", Amount(lastSnapshot.repairCostPerTowerGold), ")"));
    page("Upgrade2Btn")("Text").Say(Concat("Upgrade L2 (", Amount(toSecond), ")"));
    // From level 1 the direct way to 3 costs both steps. With prices of 100 and 300 a level 1
    // tower shows 400 and a level 2 tower 300.
    page("Upgrade3Btn")("Text").Say(
        Concat("Upgrade L3 (", Amount(toThird + (tower.level == 1 ? toSecond : 0)), ")"));
  } else {
    page("SelectedTitle").Say("Select a tower slot above");
    for (const char* text : {"CurrentTxt", "ChangeTxt", "ChangeCostsTxt"}) page(text).Say("-");
    page("HpLine").Say("HP: -");
  }

  // Building and upgrading need a managing role, while repairing is open to any member here. A
  // tower with work in progress allows none of them. These rules only grey out buttons; the
  // decision on an order lies with the server.
  const bool manages = GuildRole::Manages(GuildUI::CachedMyRole());
  const bool isIdle = selected && !tower.upgrading;
  const bool canGrow = manages && isIdle && tower.alive;
  page("BuildBtn")
      .Allow(manages && isIdle && (tower.level == 0 || (tower.destroyed && rebuildWait < 1)));
  page("RepairBtn").Allow(isIdle && tower.level > 0 && tower.alive && tower.hp < tower.maxHp);
  page("Upgrade2Btn").Allow(canGrow && tower.level == 1);
  page("Upgrade3Btn").Allow(canGrow && (tower.level == 1 || tower.level == 2));
}

std::string GuildIslandUI::BuildText(const GuildIslandTowerEntry& tower,
                                     int64_t rebuildWait) const {
  const std::string cost = Amount(lastSnapshot.buildExtraTowerGoldCost);
  // The order of the tests matters: a tower that is not destroyed gets the plain price, a
  // destroyed one under work its countdown, and only then does the wait count. With 90 seconds to
  // wait the price is followed by a minute and a half in brackets.
  if (!tower.destroyed) return Concat("Build (", cost, ")");
  if (tower.upgrading)
    return Concat("Rebuilding (", Duration(tower.upgradeFinishUnix - UtcSeconds()), ")");
  if (rebuildWait < 1) return Concat("Rebuild (", cost, ")");
  return Concat("Rebuild (", cost, ") [", Duration(rebuildWait), "]");
}

std::string GuildIslandUI::Describe(const GuildIslandTowerEntry& tower, int64_t rebuildWait) {
  // Drops to 0 or below when the work is due but the snapshot still says upgrading; a living tower
  // then reads "upgrade finishing" instead of a countdown.
  const int64_t workLeft = tower.upgradeFinishUnix - UtcSeconds();
  if (tower.level == 0)
    return tower.upgrading
               ? Concat("Slot is empty\nThis tower will be built in ", Duration(workLeft), ".")
               : "Slot is empty\nReady to build tower.";
  if (tower.destroyed)
    return tower.upgrading && workLeft > 0
               ? Concat("Tower destroyed\nRebuild in progress: ", Duration(workLeft))
           : rebuildWait < 1
               ? std::string("Tower destroyed\nRebuild available in: Ready now")
               : Concat("Tower destroyed\nRebuild available in: ", Duration(rebuildWait));

  std::string state = "State: Alive";
  if (tower.upgrading)
    state += workLeft < 1 ? std::string(" (upgrade finishing)")
                          : Concat(" (upgrading to L", AsWritten(Concat(tower.upgradeTargetLevel)),
                                   " in ", Duration(workLeft), ")");
  else if (tower.repairing)
    state += " (repairing)";
  const std::string damage = tower.minDamage == tower.maxDamage
                                 ? Amount(tower.minDamage)
                                 : AsWritten(Concat(FormatGrouped(tower.minDamage), " - ",
                                                    FormatGrouped(tower.maxDamage)));
  return Concat(
      "Level: ", Amount(tower.level), "\nDamage: ", damage, "\nHit points: ", Amount(tower.maxHp),
      "\nReload: ", AsWritten(Concat(FormatFixed(tower.reloadSeconds, 1), "s")), "\n", state);
}

// Scales the tower's present figures by the ratio of the two levels' strengths rather than taking
// the standard values of the level, so whatever sets this tower apart carries over. If strength
// went from 1 to 1.5, a damage of 100 would become 150. Without a level or with a figure of 0 or
// less there is nothing to scale, and no estimate comes back.
auto GuildIslandUI::EstimateStats(const GuildIslandTowerEntry& tower, int level)
    -> std::optional<Estimate> {
  if (tower.level == 0 || tower.maxHp <= 0 || tower.minDamage <= 0 || tower.maxDamage <= 0 ||
      tower.reloadSeconds <= 0)
    return {};
  const TowerStrength now = TowerStrength::OfLevel(tower.level),
                      then = TowerStrength::OfLevel(level);
  const auto scaled = [&](int value, int least) {
    return std::max(RoundHalfEven(then.strength * (float(value) / now.strength)), least);
  };
  const int minDamage = scaled(tower.minDamage, 1);
  // The upper damage is held at or above the lower one, hit points at 1 or more, and the reload at
  // a tenth of a second or more.
  return Estimate{minDamage, scaled(tower.maxDamage, minDamage), scaled(tower.maxHp, 1),
                  std::max(then.reload * (tower.reloadSeconds / now.reload), 0.1f)};
}

std::string GuildIslandUI::Preview(const GuildIslandTowerEntry& tower) const {
  std::string text = "Upgrade preview:\n";
  // Both levels are listed whatever the tower has now; an empty slot gives "unavailable" twice.
  for (int level : {2, 3}) {
    const std::string name = AsWritten(Concat(level));
    if (const auto next = EstimateStats(tower, level))
      text += Concat(
          "L", name, " -> DMG ",
          AsWritten(Concat(FormatGrouped(next->minDamage), "-", FormatGrouped(next->maxDamage))),
          ", HP ", Amount(next->hp), ", Reload ",
          AsWritten(Concat(FormatFixed(next->reload, 1), "s")), "\n");
    else
      text += Concat("L", name, " -> unavailable\n");
  }
  return Concat(text, "Time: L2 ", Duration(int64_t(lastSnapshot.level2UpgradeSeconds)), ", L3 ",
                Duration(int64_t(lastSnapshot.level3UpgradeSeconds)),
                "\nDirect L1 -> L3 upgrade enabled (combined cost/time).");
}
