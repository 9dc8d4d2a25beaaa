/*
 * Opens the cabin window and keeps its two text blocks in step with the inventory. Each update
 * collects the figures into one Values, compares it with what is on screen and writes the texts
 * only after a change. The figures come from the inventory, some of them with the player's
 * MarketUI as a further input. This goes on whether or not the window is open.
 */
#include "client/menus/ship_menu.h"

#include "client/kit/element.h"
#include "client/kit/tabs.h"
#include "client/kit/window.h"
#include "client/menus/ship_menu_ui.h"
#include "client/menus/ship_overview_ui.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/operation.h"
#include "market/market_ui.h"
#include "net/net_identity.h"
#include "player/player_inventory.h"

static const Registered<ShipMenu> registered;
static const Registered<ShipOverviewUI> registeredOverview;
static const OfferedOperation toggle("ShipMenu.ToggleMenu", &ShipMenu::ToggleMenu);

void ShipMenu::ToggleMenu() {
  const NetIdentity* player = LocalPlayer();
  if (!player) return;
  auto* overview = player->Get<ShipOverviewUI>();
  // A player who has the overview but no ShipMenuUI gets the overview in place of this window.
  if (overview && !player->Get<ShipMenuUI>()) return overview->ToggleOverview();
  // The tab is chosen before the toggle, so the window opens on the first one whichever was used
  // last.
  Get<Tabs>()->Choose(0);
  Get<Window>()->Toggle();
}

void ShipMenu::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  if (!player) return;
  const auto& bag = *player->Get<PlayerInventory>();
  const auto* market = player->Get<MarketUI>();
  // Each stack counts with its quantity: three sails of 2 percent and one of 5 give 11.
  float sailBonus = 0;
  for (auto& sail : bag.equippedSails.Items())
    sailBonus += float(sail.quantity) * PlayerInventory::GetSailBonusPercent(sail.itemId);
  const Values values{.cannons = bag.GetActiveCount(),
                      .mostCannons = bag.GetMaxActiveCannons(),
                      .sails = bag.GetEquippedSailCount(),
                      .hit = bag.GetWeightedHitProbability(market),
                      .range = bag.GetMaxRange(market),
                      .crit = bag.GetWeightedCritChance(market),
                      .critMultiplier = bag.GetCritMultiplier(),
                      .reload = bag.GetEffectiveReload(market),
                      .sailBonus = sailBonus,
                      .speed = bag.GetSailSpeedMultiplier()};
  // Exact comparison of the floats is enough, since the same inputs give the same results. The
  // start value of -1 cannons makes the first update write the texts.
  if (values == shown) return;
  Show(values);
  shown = values;
}

// Puts a plain caption before a bold, coloured value. All parts after the caption go inside the
// tags, so Line("Hit:", "85", '%') colours the percent sign as well.
template <class... Parts>
static std::string Line(const char* caption, const Parts&... value) {
  return Concat(caption, "  <b><color=#E8B95A>", value..., "</color></b>");
}

void ShipMenu::Show(const Values& values) const {
  const Element menu(GetObject());
  menu("ValuesTxt")
      .Say(Concat(Line("Cannons:", values.cannons, '/', values.mostCannons), "\n\n",
                  Line("Hit:", FormatAtMost(values.hit, 1), '%'), "\n\n",
                  Line("Range:", FormatAtMost(values.range, 1)), "\n\n",
                  Line("Crit:", FormatAtMost(values.crit, 1), '%'), "\n\n",
                  Line("Crit Multiplier:", 'x', FormatAtMost(values.critMultiplier, 2)), "\n\n",
                  Line("Reload:", FormatAtMost(values.reload, 1), 's')));
  // The limit for sails is a constant, so unlike that for cannons it needs no place in Values.
  menu("SailValuesTxt")
      .Say(Concat(Line("Sails:", values.sails, '/', PlayerInventory::MaxActiveSails), "\n\n",
                  Line("Speed Bonus:", '+', FormatAtMost(values.sailBonus, 1), '%'), "\n\n",
                  Line("Multiplier:", 'x', FormatAtMost(values.speed, 4))));
}
