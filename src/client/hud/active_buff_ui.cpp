/*
 * Keeps one icon per entry of a fixed table and asks each entry every frame how it stands with the
 * own ship. The table's functions read the ship's components and return the text below the
 * picture, or no value, which hides the icon. OnStart copies the template "Buff" of the panel for
 * each entry, and OnUpdate shows, orders, labels and tints the copies. Icon i belongs to entry i
 * throughout.
 */
#include "client/hud/active_buff_ui.h"

#include <functional>

#include "client/hud/time_left.h"
#include "client/kit/element.h"
#include "combat/elmo_slow_debuff.h"
#include "combat/npc_click_attack.h"
#include "combat/seers_vision_ability.h"
#include "combat/ship_repair_system.h"
#include "combat/speed_boost_ability.h"
#include "engine/text.h"
#include "engine/ui/text.h"
#include "engine/world.h"
#include "player/player_inventory.h"
#include "world/tropical_client_ui.h"

namespace {

constexpr Color grey{0.45f, 0.45f, 0.45f};

// One row of the table. The functions capture nothing, so plain pointers are enough and a row can
// be a constant.
struct Buff {
  const char *picture, *title, *text;  // {0} in the text is the time
  // What stands below the picture, or none while the ship hasn't this buff.
  std::optional<std::string> (*time)(const Object& ship);
  // Rows that name no function of their own are never grey.
  bool (*isGrey)() = [] { return false; };
};

using Shown = std::optional<std::string>;

// Gives the count as "x12" while the item is switched on; one that is carried but switched off has
// no icon.
Shown CountOfEquipment(const Object& ship, const char* itemId) {
  const auto& bag = *ship.Get<PlayerInventory>();
  if (!bag.IsEquipmentActive(itemId)) return {};
  return Concat('x', bag.GetEquipmentCount(itemId));
}

// Adding or removing a row needs the same change to count in the header, or the static_assert in
// OnStart stops the build.
const Buff buffs[] = {
    {"speed/ikonaspeed", "Speed Boost", "+40% Ship speed\nDuration: limited.",
     [](const Object& ship) -> Shown {
       const auto& stone = *ship.Get<SpeedBoostAbility>();
       if (!stone.isBoostActive) return {};
       return FormatTime(stone.GetBoostTimeRemaining());
     }},
    {"speed/seervision", "Seer's Vision", "Shows your cannon / harpoon range\nDuration: 3 min.",
     [](const Object& ship) -> Shown {
       const auto& vision = *ship.Get<SeersVisionAbility>();
       if (!vision.IsVisionActive()) return {};
       return FormatTime(vision.GetTimeRemaining());
     }},
    {"imazheperui/riparimi1", "Repair",
     "Repairing ship\n+5000 HP / 3s\n(Premium: +10% HP, -10% interval).",
     [](const Object& ship) {
       // An empty text is still a value: the icon is shown with nothing below it. Only an optional
       // without a value hides it.
       return ship.Get<ShipRepairSystem>()->isRepairing ? Shown("") : Shown();
     }},
    {"imazheperui/kanongati1", "Auto Attack", "Cannons firing on target.",
     [](const Object& ship) {
       return ship.Get<NpcClickAttack>()->IsAutoAttacking() ? Shown("") : Shown();
     }},
    {"equipment/gunpowdericon", "Black Gunpowder", "+10% Damage\nConsumed per shot.",
     [](const Object& ship) { return CountOfEquipment(ship, "equip_gunpowder"); }},
    {"equipment/armoricon", "Agwe's Armor", "-10% Damage received\nConsumed per hit.",
     [](const Object& ship) { return CountOfEquipment(ship, "equip_armor"); }},
    {"RocketIcons/elmo", "Elmo's Fire (Slow)", "Ship is slowed.",
     [](const Object& ship) -> Shown {
       // Unlike the other components read here, this one may be absent from the ship, which counts
       // as not slowed.
       const auto* fire = ship.Get<ElmoSlowDebuff>();
       if (!fire || !fire->IsSlowActive()) return {};
       return FormatTime(fire->GetSlowTimeRemaining());
     }},
    {"tropicalmap/tropicalcount", "Tropical Raid", "75 kills required to unlock boss.",
     [](const Object&) -> Shown {
       if (!TropicalClientUI::InsideTropical()) return {};
       return Concat(TropicalClientUI::KillCount(), '/', TropicalClientUI::KillTarget());
     },
     &TropicalClientUI::BossActive},
    {"premium", "Premium",
     "+10% Repair HP and speed\n+10% Shop discount\nUp to 10,000 HP on respawn (vs 1,000)\n\n"
     "<color=#FFC857>Time left: {0}</color>",
     [](const Object& ship) -> Shown {
       const auto& bag = *ship.Get<PlayerInventory>();
       if (!bag.IsPremium()) return {};
       return FormatLongTime(bag.GetPremiumSecondsRemaining());
     }},
};

}  // namespace

void ActiveBuffUI::OnStart() {
  static_assert(std::size(buffs) == count);
  Object* panel = GetWorld().FindInScene("ActiveBuffPanel");
  if (!panel) return SetEnabled(false);
  for (size_t i = 0; i < count; ++i) {
    const Buff& buff = buffs[i];
    const Element icon = &GetWorld().Instantiate(*panel->Child("Buff"), panel);
    icon("Icon").Picture(Sprites::Load(buff.picture));
    Text& time = *icon("Time").Get<Text>();
    // The tip takes the time from the label itself, so both show the same. Holding buff by
    // reference is fine because the table is static.
    icon("Frame").Hint([&buff, &time] {
      return Tip{buff.title, Format(buff.text, time.GetText())};
    });
    icons[i] = {icon.Get(), icon("Icon").Get<Image>(), time, icon.Get<Tooltip>()};
  }
}

void ActiveBuffUI::OnUpdate() {
  for (size_t i = 0; i < count; ++i) {
    Object& icon = *icons[i].object;
    const auto time = buffs[i].time(GetObject());
    // Must come before SetActive, as it looks for the change from hidden to shown. A buff that
    // begins goes behind the others; one that goes on keeps its place.
    if (time && !icon.IsActiveSelf()) icon.SetSiblingIndex(icon.Parent()->Children().size());
    icon.SetActive(time.has_value());
    if (!time) continue;
    // Times are texts of limited precision, so many frames bring no change, and label and tip are
    // redone only when there is one.
    if (icons[i].time->GetText() != *time) {
      icons[i].time->SetText(*time);
      icons[i].tip->Refresh();
    }
    icons[i].picture->color = buffs[i].isGrey() ? grey : Color();
  }
}

void ActiveBuffUI::OnDestroy() {
  // The icons hang below the panel of the scene, not below this component's object, so they have
  // to be removed by hand.
  for (auto& icon : icons) GetWorld().Destroy(icon.object.Get());
}
