/*
 * Turns the definitions of the catalogue and of the elite ships into uniform items with prices,
 * lot size, picture and text. The wares are built once and shared by all worlds, with an index by
 * id. Elite ships are kept per world and built anew when the list of EliteDef has changed.
 * Item::Find asks the index first and then the ships, which it gets through Item::All, so that
 * both see the same state.
 */
#include "market/item.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "engine/numbers.h"
#include "engine/per_world.h"
#include "engine/text.h"
#include "market/elite_def.h"
#include "market/item_catalogue.h"

namespace {
std::string Short(float value) { return FormatAtMost(value, 1); }

// Effect returns the line below the heading that ends in "effects", so whatever stands first there
// becomes the short description, here the range.
std::string TextOf(const MarketItemDef& cannon) {
  const std::string reach = Concat('+', Short(cannon.range), " Range\n+", Short(cannon.reloadTime),
                                   " sec. Reload time\n");
  if (cannon.itemId == "cannon_repair_l1")
    return Concat("Weapon slots: 1\n\nSupport effects\n", reach,
                  "Heals other players only\nUses only Repair Ammunition Lv1");
  return Concat("Weapon slots: 1\n\nPossible effects\n", reach, '+', Short(cannon.hitProbability),
                "% Hit probability\n\nElite Ammunition:\n+1 ELP bonus");
}

std::string TextOf(const AmmoTypeDef& ammo) {
  if (ammo.ammoId == "speed_stone") return "\nPossible effects\n+40% Ship speed";
  if (ammo.ammoId == "seer_vision")
    return "\nPossible effects\nShows your cannon/harpoon range\nDuration: 180s";
  if (ammo.ammoId == "ammo_repair_l1")
    return Concat("Ammo slots: 1\n\nSupport effects\n+", ammo.damage,
                  " Repair per cannon hit\nWorks only with Repair Cannon Lv1");
  return Concat("Ammo slots: 1\n\nPossible effects\n+", ammo.damage, " Damage\n",
                ammo.ammoId == "ammo_hollow" ? "No ELP bonus" : "+1 ELP / 1 cannon");
}

std::string TextOf(const SailItemDef& sail) {
  return Concat("Sail slots: 1\n\nPossible effects\n+", Short(sail.speedBonusPercent),
                "% Ship speed");
}

std::string TextOf(const PirateItemDef& pirate) {
  return Concat("Power: x", pirate.power, "\n\nCrew role: Boarding");
}

std::string TextOf(const CrewEquipItemDef& piece) {
  return Concat("\nPossible effects\n+", piece.boardingProtection, " Boarding protection\n+",
                piece.boardingBonus, " Boarding bonus");
}

std::string TextOf(const BoosterItemDef& booster) {
  if (booster.boosterId == "booster_vision") return "+4 Vision Range permanent";
  return Concat('+', Short(booster.damagePercent), "% DMG permanent");
}

std::string TextOf(const EquipmentItemDef& equipment) { return equipment.description; }

std::string TextOf(const HarpoonTypeDef& harpoon) { return Concat('+', harpoon.damage, " Damage"); }

std::string TextOf(const RocketTypeDef& rocket) {
  const bool slows = rocket.rocketId == "rocket_elmo";
  return Concat("\nPossible effects\n",
                slows ? "-30% Slow\nSlow duration: 5s" : Concat('+', rocket.damage, " Damage"),
                "\nRange: ", Short(rocket.range), "\nCooldown: ", Short(rocket.cooldown), 's');
}

std::string TextOf(const EliteDef& ship) {
  if (ship.IsDesignOnly()) return "Design-only visual skin";
  return Concat('+', Short(ship.attackDamagePercent), "% DMG\n", FormatGrouped(ship.totalHp),
                " HP");
}

// Two cannons have pictures that are not named after them.
std::string PictureOf(const std::string& id, const std::string& path) {
  if (id == "cannon_30pound") return "CannonIcons/cannon_small";
  if (id == "cannon_50pound") return "CannonIcons/cannon_medium";
  return path;
}

// Rounds are sold by the hundred; the stones, told by their damage of 0, singly. For ammunition
// this overload wins over the generic one below, which serves the other wares.
int LotSizeOf(const AmmoTypeDef& ammo) { return ammo.damage > 0 ? 100 : 1; }
int LotSizeOf(const auto&) { return 1; }

// All items but elite ships.
struct Wares {
  // One list for each kind up to the last, so a kind added after Equipment needs a larger size.
  // The list for Elite stays empty.
  std::vector<Item> byKind[size_t(ItemKind::Equipment) + 1];
  std::unordered_map<std::string_view, const Item*> byId;

  Wares() {
    Add(ItemKind::Cannon, ItemCatalogue::marketItems, &MarketItemDef::itemId);
    Add(ItemKind::Ammo, ItemCatalogue::ammoMarketItems, &AmmoTypeDef::ammoId);
    Add(ItemKind::Sail, ItemCatalogue::sailMarketItems, &SailItemDef::sailId);
    Add(ItemKind::Pirate, ItemCatalogue::pirateMarketItems, &PirateItemDef::pirateId);
    Add(ItemKind::Crew, ItemCatalogue::crewMarketItems, &CrewEquipItemDef::crewId);
    Add(ItemKind::Booster, ItemCatalogue::boosterMarketItems, &BoosterItemDef::boosterId);
    Add(ItemKind::Harpoon, ItemCatalogue::harpoonMarketItems, &HarpoonTypeDef::harpoonId);
    Add(ItemKind::Rocket, ItemCatalogue::rocketMarketItems, &RocketTypeDef::rocketId);
    Add(ItemKind::Equipment, ItemCatalogue::equipmentMarketItems, &EquipmentItemDef::equipId);
  }

  template <class Def>
  void Add(ItemKind kind, const std::vector<Def>& defs, std::string Def::*id) {
    auto& items = byKind[size_t(kind)];
    for (auto& def : defs)
      items.push_back({kind, def.*id, def.displayName, def.goldCost, def.pearlsCost, 0,
                       LotSizeOf(def), PictureOf(def.*id, def.iconSpritePath), TextOf(def)});
    // The index waits until the list is complete: a later push_back could move the items and leave
    // it with dead pointers and keys, as the keys view the items' own ids.
    for (auto& item : items) byId[item.id] = &item;
  }
};
const Wares& GetWares() {
  // Built at the first call, not at start-up, because the catalogue's lists are globals of another
  // source file and might not be filled by then.
  static const Wares wares;
  return wares;
}

struct EliteShips {  // as the player template lists them
  std::vector<EliteDef> defs;
  std::vector<Item> items;
};
const PerWorld<EliteShips> eliteShips;
}  // namespace

std::string Item::Effect() const {
  // Crew pieces have two figures on separate lines, which are joined here: the dagger gives "+8
  // Protection +12 Boarding", the chainmail, with a bonus of 0, just "+16 Protection".
  if (const auto* piece = FindWare(ItemCatalogue::crewMarketItems, &CrewEquipItemDef::crewId, id))
    return Concat('+', piece->boardingProtection, " Protection",
                  piece->boardingBonus ? Concat(" +", piece->boardingBonus, " Boarding") : "");
  constexpr std::string_view heading = "effects\n";
  // Takes the line after the heading, or the first line if there is no heading: "+40% Ship speed"
  // for the Speed Stone, "Power: x2" for a pirate of power 2. If no line break follows, the rest
  // of the text is taken.
  const size_t at = text.find(heading), begin = at == text.npos ? 0 : at + heading.size();
  return text.substr(begin, text.find('\n', begin) - begin);
}

const Item* Item::Find(std::string_view id) {
  if (auto found = GetWares().byId.find(id); found != GetWares().byId.end()) return found->second;
  // Spares other unknown ids the comparison of ship lists in All.
  if (!id.starts_with("elite_")) return nullptr;
  const auto ships = All(ItemKind::Elite);
  const auto ship = std::ranges::find(ships, id, &Item::id);
  return ship == ships.end() ? nullptr : &*ship;
}

std::span<const Item> Item::All(ItemKind kind) {
  if (kind != ItemKind::Elite) return GetWares().byKind[size_t(kind)];
  auto& [defs, items] = *eliteShips;
  // Rebuilding destroys the old items, so a pointer or span to ships is good only until the list
  // changes. Look them up anew rather than keep them.
  if (defs != EliteDef::GetAll()) {
    defs = EliteDef::GetAll();
    items.clear();
    for (auto& def : defs)
      items.push_back({kind, Concat("elite_", def.eliteLevel), def.displayName, def.goldCost,
                       def.pearlsCost, def.elitePointsCost, 1, def.spritePath, TextOf(def)});
  }
  return items;
}
