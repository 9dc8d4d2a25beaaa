#include "player/item_kinds.h"

#include "market/item_catalogue.h"

bool ItemKinds::IsValidCannon(std::string_view itemId) {
  return FindWare(ItemCatalogue::marketItems, &MarketItemDef::itemId, itemId);
}
bool ItemKinds::IsValidSail(std::string_view itemId) {
  return FindWare(ItemCatalogue::sailMarketItems, &SailItemDef::sailId, itemId);
}
bool ItemKinds::IsValidCrewEquip(std::string_view itemId) {
  return FindWare(ItemCatalogue::crewMarketItems, &CrewEquipItemDef::crewId, itemId);
}
bool ItemKinds::IsValidBooster(std::string_view itemId) {
  return FindWare(ItemCatalogue::boosterMarketItems, &BoosterItemDef::boosterId, itemId);
}
bool ItemKinds::IsValidEquipment(std::string_view itemId) {
  return FindWare(ItemCatalogue::equipmentMarketItems, &EquipmentItemDef::equipId, itemId);
}
bool ItemKinds::IsValidHarpoon(std::string_view itemId) { return HarpoonTypeDef::Find(itemId); }
bool ItemKinds::IsValidRocket(std::string_view itemId) { return RocketTypeDef::Find(itemId); }
