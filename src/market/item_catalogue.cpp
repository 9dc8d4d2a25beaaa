/*
 * Holds the tables of wares and the lookups by id. Rows are filled by position, so what a figure
 * means follows from the order of the fields in its struct, which differs between kinds. Harpoons
 * and rockets are copied from their own registries. The lookups search a list from the front; for
 * an unknown id, those that return a figure give a default instead of an error.
 */
#include "market/item_catalogue.h"

// After the names come gold, pearls, damage, range, critical chance, reload time and hit
// probability: the first cannon costs 30000 gold, reaches 4, reloads in 7 seconds and hits at 50%.
const std::vector<MarketItemDef> ItemCatalogue::marketItems{
    {"cannon_30pound", "30 Pound Cannon", 30000, 0, 0, 4, 5, 7, 50},
    {"cannon_50pound", "50 Pound Cannon", 0, 7500, 0, 7, 10, 2.5f, 100},
    {"cannon_repair_l1", "Repair Cannon Lv1", 0, 7500, 0, 6, 0, 5, 100,
     "CannonIcons/cannon_repair_lvl1"},
};

// Here the damage stands before the prices, and a price is for a whole lot: 100 gold buys 100
// rounds of Hollow with damage 30. A damage of 0 makes the shop sell the ware singly.
const std::vector<AmmoTypeDef> ItemCatalogue::ammoMarketItems{
    {"ammo_hollow", "Hollow", 30, 100, 0, "AmmoIcons/hollow"},
    {"ammo_explosive", "Explosive", 70, 0, 50, "AmmoIcons/explosive"},
    {"ammo_flares", "Flares", 75, 0, 80, "AmmoIcons/flares"},
    {"ammo_repair_l1", "Repair Ammunition Lv1", 30, 0, 30, "AmmoIcons/repair_lvl1"},
    {"speed_stone", "Speed Stone", 0, 0, 250, "speed/ikonaspeed"},
    {"seer_vision", "Seer's Vision", 0, 0, 150, "speed/seervision"},
};

const std::vector<SailItemDef> ItemCatalogue::sailMarketItems{
    {"sail_basic", "Basic Sail", 0, 3500, 3, "vela"},
    {"sail_small", "Small Sail", 3500, 0, 1.5f, "vela"},
};

const std::vector<PirateItemDef> ItemCatalogue::pirateMarketItems{
    {"pirate_basic", "Pirate", 250, 0, 1, "pirat/pirate"},
    {"pirate_pearls", "Pirate 2", 0, 150, 2, "pirat/pirate_level2"},
};

const std::vector<CrewEquipItemDef> ItemCatalogue::crewMarketItems{
    {"crew_dagger", "Dagger", 50, 0, 8, 12, "pirat/dagger"},
    {"crew_chainmail", "Chainmail Shirt", 0, 150, 16, 0, "pirat/chainmail"},
    {"crew_flintlock", "Flintlock", 50, 0, 12, 12, "pirat/flintlock"},
};

const std::vector<BoosterItemDef> ItemCatalogue::boosterMarketItems{
    {"booster_gunner", "Gunner", 0, 35000, 5, "gunner"},
    {"booster_vision", "Vision", 0, 35000, 0, "visionimage"},
};

const std::vector<EquipmentItemDef> ItemCatalogue::equipmentMarketItems{
    {"equip_gunpowder", "Black Gunpowder", 0, 50, "+10% Damage", "equipment/gunpowdericon"},
    {"equip_armor", "Agwe's Armor Plates", 0, 50, "-10% Damage Received", "equipment/armoricon"},
    {"equip_tropical_ticket", "Tropical Raid Map", 0, 400, "Teleport to Tropical Map",
     "tropicalmap/tropicalitem"},
};

// Registry fills its table at the first call, so this copy is complete whichever source file is
// initialised first.
const std::vector<HarpoonTypeDef> ItemCatalogue::harpoonMarketItems = HarpoonTypeDef::Registry();

// The market gives Elmo's Fire a shorter range than it has in a fight.
const std::vector<RocketTypeDef> ItemCatalogue::rocketMarketItems = [] {
  // A copy, so that the registry keeps its own range.
  auto rockets = RocketTypeDef::Registry();
  for (auto& rocket : rockets)
    if (rocket.rocketId == "rocket_elmo") rocket.range = 3;
  return rockets;
}();

const AmmoTypeDef* AmmoTypeDef::Find(std::string_view ammoId) {
  return FindWare(ItemCatalogue::ammoMarketItems, &AmmoTypeDef::ammoId, ammoId);
}
// The stones have damage 0 too, so a 0 doesn't prove that the id is unknown.
int AmmoTypeDef::GetDamage(std::string_view ammoId) {
  const auto* ammo = Find(ammoId);
  return ammo ? ammo->damage : 0;
}

static const MarketItemDef& Cannon(std::string_view itemId) {
  // Static, so that a reference to it can be returned. Fields not named here keep the defaults of
  // the struct.
  static const MarketItemDef unknown{.damage = 0, .range = 0};
  const auto* cannon = FindWare(ItemCatalogue::marketItems, &MarketItemDef::itemId, itemId);
  return cannon ? *cannon : unknown;
}

std::string ItemCatalogue::GetDisplayName(std::string_view itemId) {
  return Cannon(itemId).displayName;
}
int ItemCatalogue::GetDamage(std::string_view itemId) { return Cannon(itemId).damage; }
float ItemCatalogue::GetRange(std::string_view itemId) { return Cannon(itemId).range; }
float ItemCatalogue::GetCritChance(std::string_view itemId) { return Cannon(itemId).critChance; }
float ItemCatalogue::GetReloadTime(std::string_view itemId) { return Cannon(itemId).reloadTime; }
float ItemCatalogue::GetHitProbability(std::string_view itemId) {
  return Cannon(itemId).hitProbability;
}
