/*
 * Fills the crew window in two steps: OnCreate sets what is fixed for each crew item, and Show
 * sets the counts and sums. OnUpdate calls Show only when the pirates aboard, the total or the
 * carried equipment differ from what was last shown. Both steps find an item's row by its id, so
 * the scene needs a part named "CrewRow_" plus that id.
 */
#include "client/menus/crew_menu.h"

#include "client/kit/element.h"
#include "client/kit/window.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/operation.h"
#include "engine/ui/value_controls.h"
#include "market/item.h"
#include "net/net_identity.h"
#include "player/player_inventory.h"

static const Registered<CrewMenu> registered;
static const OfferedOperation toggle("CrewMenu.ToggleMenu", &CrewMenu::ToggleMenu);

void CrewMenu::ToggleMenu() {
  if (LocalPlayer()) Get<Window>()->Toggle();
}

void CrewMenu::OnCreate() {
  const Element menu(GetObject());
  for (const Item& item : Item::All(ItemKind::Crew)) {
    const Element row = menu(Concat("CrewRow_", item.id));
    row("Icon").Picture(Sprites::Load(item.iconSpritePath));
    row("Name").Say(item.displayName);
    row("Effect").Say(item.text);
  }
}

void CrewMenu::OnUpdate() {
  const NetIdentity* player = LocalPlayer();
  // Without a player there is nothing to count, so the window closes itself.
  if (!player) return Get<Window>()->Close();
  const auto& crew = *player->Get<PlayerInventory>();
  const int aboard = crew.EquippedPirateCount(), total = crew.TotalPirates();
  const auto now = std::tie(aboard, total, crew.crewEquipment.Items());
  // The count aboard starts at -1 in shown, so the first update with a player fills the window.
  if (now == shown) return;
  shown = now;
  Show(crew);
}

template <class... Parts>
static std::string Line(const char* caption, const Parts&... value) {
  // The value may come in several parts: 5, '/' and 20 are joined to 5/20 after the caption, bold
  // and in colour.
  return Concat(caption, ": <b><color=#E8B95A>", value..., "</color></b>");
}

void CrewMenu::Show(const PlayerInventory& crew) const {
  const int aboard = crew.EquippedPirateCount(), room = PlayerInventory::MaxEquippedPirates;
  const Element menu(GetObject());
  // As whole numbers, 5 / 20 would give 0; as floats they fill a quarter of the bar.
  menu("PirateBar").Get<Slider>()->SetValue(float(aboard) / float(room));
  menu("BarText").Say(Concat(aboard, '/', room));
  for (const Item& item : Item::All(ItemKind::Crew))
    menu(Concat("CrewRow_", item.id))("Qty").Say(
        Concat('x', FormatGrouped(crew.GetCrewEquipCount(item.id))));
  menu("SummaryTxt")
      .Say(Concat(Line("Equipped Pirates", aboard, '/', room), "\n\n",
                  Line("Total Pirates", crew.TotalPirates()), "\n\n",
                  Line("Boarding Protection", '+', crew.GetTotalBoardingProtection()), "\n\n",
                  Line("Boarding Bonus", '+', crew.GetTotalBoardingBonus())));
}
