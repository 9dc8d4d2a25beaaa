/*
 * Draws the fleet page and sends the player's choice of ship and look. An update redraws only if
 * the points, the selected ship, the worn look or the owned levels changed. ShowGoal then draws
 * the progress towards the next ship that elite points buy, and ShowShips sorts the cards into
 * ships and designs, which Fill draws alike. The buttons on a card end in Order, which limits how
 * often a change is sent.
 */
#include "client/menus/ship_depot.h"

#include <algorithm>

#include "client/kit/palette.h"
#include "client/menus/ship_overview.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/graphic.h"
#include "engine/ui/text.h"
#include "engine/ui/value_controls.h"
#include "net/net_identity.h"
#include "player/inventory_ui.h"
#include "player/player_elite.h"

static const Registered<ShipDepot> registered;

static constexpr double pauseBetweenChanges = 1.5;

namespace {

// Decides the grid and the hint of a card: a level that is neither in the numbered range nor one
// of the two special ones is only a design.
bool IsShip(int level) {
  return (level >= 1 && level <= EliteDef::MaxEliteLevel) || level == EliteDef::RatPackLevel ||
         level == EliteDef::NewPlayerLevel;
}

std::string StatsOf(const EliteDef& ship) {
  return Concat('+', FormatAtMost(ship.attackDamagePercent, 1), "% Damage\n",
                FormatGrouped(ship.totalHp), " HP");
}

// A price in pearls comes first: if a ship has both, the elite points aren't mentioned.
std::string PriceOf(const EliteDef& ship) {
  if (ship.pearlsCost > 0) return Concat(AsWritten(FormatGrouped(ship.pearlsCost)), " pearls");
  return Concat(AsWritten(FormatGrouped(ship.elitePointsCost)), " elite points");
}

// What elite points unlock next, if there is anything left.
const EliteDef* GoalOf(const PlayerElite& fleet) {
  // Level 1 is never a goal, and ships without a price in elite points are passed over. The lowest
  // level still missing wins, even if a higher one is owned.
  for (int level = 2; level <= EliteDef::MaxEliteLevel; ++level) {
    const EliteDef* ship = EliteDef::Get(level);
    if (ship && ship->elitePointsCost > 0 && !fleet.OwnsElite(level)) return ship;
  }
  return nullptr;
}

}  // namespace

void ShipDepot::OnCreate() {
  const Element page(GetObject());
  const auto fill = [this](const Element& card, const Card& ship) { Fill(card, ship); };
  ships.Setup(page("EliteGrid"), "Card", &Card::level, fill);
  designs.Setup(page("DesignGrid"), "Card", &Card::level, fill);
}

void ShipDepot::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  if (!player) return;
  const auto& fleet = *player->Get<PlayerElite>();
  // The tie only refers to the fleet's values, so an unchanged update copies no list. The
  // assignment to shown below makes the real copy.
  const auto now = std::tie(fleet.elitePoints.Get(), fleet.equippedElite.Get(),
                            fleet.wornElite.Get(), fleet.ownedElites.Items());
  if (now == shown) return;
  shown = now;
  ShowGoal(fleet);
  ShowShips(fleet);
}

void ShipDepot::ShowGoal(const PlayerElite& fleet) const {
  const EliteDef* goal = GoalOf(fleet);
  const int points = fleet.elitePoints;
  // With 300 points towards 1000 the share is 0.3, and more points than needed stop at 1. With
  // nothing left to unlock the bar is full, or empty if there are no points.
  const float share =
      goal ? std::min(float(points) / float(goal->elitePointsCost), 1.f) : (points > 0 ? 1.f : 0.f);
  const Element page(GetObject());
  page("ELPBar").Get<Slider>()->SetValue(share);
  page("ELPBar")("Text").Say(
      Concat(FormatGrouped(points), " / ", goal ? FormatGrouped(goal->elitePointsCost) : "MAX"));
  page("GoalCaption").Show(goal);
  // Bar and caption above must still see that there is no goal. Only the name, stats and picture
  // fall back to the highest ship.
  if (!goal) goal = EliteDef::Get(EliteDef::MaxEliteLevel);
  if (!goal) return;
  page("GoalName").Say(goal->displayName);
  page("GoalStats").Say(StatsOf(*goal));
  page("GoalImage").Picture(ShipOverview::PortraitOf(goal->eliteLevel));
  // The picture goes from nearly black to full brightness: a share of 0 gives 0.12, 0.3 gives
  // 0.384 and 1 gives 1.
  const float light = 0.12f + 0.88f * share;
  page("GoalImage").Get<Image>()->color = {light, light, light};
}

void ShipDepot::ShowShips(const PlayerElite& fleet) {
  std::vector<Card> owned, looks;
  bool isNextShown = false;
  for (const EliteDef& def : EliteDef::GetAll()) {
    const int level = def.eliteLevel;
    const bool isOwned = fleet.OwnsElite(level);
    // Of the numbered ships not owned, only the first in the order of GetAll gets a locked card.
    // It needn't be the goal above, because here the kind of price doesn't matter.
    const bool isNext = !isOwned && level >= 1 && level <= EliteDef::MaxEliteLevel && !isNextShown;
    isNextShown |= isNext;
    if (isOwned || isNext)
      (IsShip(level) ? owned : looks)
          .push_back(
              {level, isOwned, level == fleet.equippedElite, level == fleet.GetVisualEliteLevel()});
  }
  // Only the designs are sorted; ships keep the order of GetAll.
  std::ranges::sort(looks, {}, &Card::level);
  ships.Show(owned);
  designs.Show(looks);
  const Element page(GetObject());
  page("DesignTitle").Show(!looks.empty());
}

void ShipDepot::Fill(const Element& card, const Card& ship) {
  const EliteDef& def = *EliteDef::Get(ship.level);
  const Sprite picture = def.LoadSprite();
  card("Title").Say(def.displayName);
  card("ShipImg").Picture(picture).Get<Image>()->color =
      ship.isOwned ? Color() : Color(0.3f, 0.3f, 0.3f, 0.4f);
  card("LockedOverlay").Show(!ship.isOwned);
  card("LockedText").Say(PriceOf(def));
  card.Select(ship.isSelected || ship.isWorn);

  // Sets up one of the two buttons. Both are hidden on a locked card, and the colour done marks
  // the choice that is already in force.
  const auto offer = [&](const char* button, bool isDone, const char* text, Color done,
                         Change change) {
    card(button).Show(ship.isOwned).Say(text).Get<Text>()->color = isDone ? done : Palette::cream;
    // The level and the command are copied, because the card data and this lambda's arguments are
    // gone when the click comes.
    card(button).Click(*this, [this, change, level = ship.level] { Order(change, level); });
  };
  offer("SelectBtn", ship.isSelected, ship.isSelected ? "Selected" : "Select", Palette::green,
        &InventoryUI::CmdSelectEliteDesign);
  offer("WearBtn", ship.isWorn, ship.isWorn ? "Worn" : "Wear", Palette::lightBlue,
        &InventoryUI::CmdWearElite);

  std::string text = "Status: Unlocked";
  if (ship.isSelected) text += " / Selected";
  if (ship.isWorn) text += " / Worn";
  text += IsShip(ship.level) ? "\n\nPossible effects\n" + StatsOf(def)
                             : "\nType: Design only\n\nStats come from your selected Elite Class.";
  card("Owned").Show(ship.isOwned).Hint([=, &def] { return Tip{def.displayName, text, picture}; });
}

// The change is a pointer to a command member of InventoryUI, so one method serves both buttons.
// They share the pause, too: wearing a look within 1.5 seconds after selecting a ship is dropped
// without a message.
void ShipDepot::Order(Change change, int level) {
  if (changing.TryBegin(pauseBetweenChanges)) (LocalPlayer()->Get<InventoryUI>()->*change)(level);
}
