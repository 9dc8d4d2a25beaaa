/*
 * Carries out changes to a player's cannons, sails, consumables, pirates and crew equipment on the
 * server, and derives the numbers that combat and movement use. Cannon and sail changes run on a
 * Loadout built from the active and stored lists, and the result is assigned only if the operation
 * reports success. Ammunition, harpoons, rockets and equipment go through the shared stock
 * instead, while pirates are plain synced counters. Apply fills all of this from a stored state
 * and AddTo writes it out again, so a newly saved field needs a line in both.
 */
#include "player/player_inventory.h"

#include <algorithm>

#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/clock.h"
#include "engine/log.h"
#include "engine/world.h"
#include "market/market_ui.h"
#include "net/net_identity.h"
#include "persistence/goods.h"
#include "player/player_elite.h"
#include "world/ship_route_move.h"

static const Registered<PlayerInventory> registered;

static constexpr double equipmentCombatLockSeconds = 5, resyncInterval = 1;
// Three days, 259200 seconds. Apply grants them once, to a player whose save has no trial mark
// yet.
static constexpr int64_t premiumTrialSeconds = 3 * 86400;
static constexpr int usualVisionRange = 11;

// Strictly less: 4.9 seconds after the last fight still locks, exactly 5 no longer does. Where
// ServerOnly is false the answer is false too, so it says nothing about the lock there.
bool PlayerInventory::IsEquipmentLockedByCombat() const {
  return ServerOnly() &&
         GetWorld().time - PlayerHealth::GetLastFightTime(*this) < equipmentCombatLockSeconds;
}

// Without a PlayerElite component the limit is the plain 75. Both the moves and the loading of a
// save ask here, so they agree on the room.
int PlayerInventory::GetMaxActiveCannons() const {
  const auto* elite = Get<PlayerElite>();
  return elite ? elite->GetCannonCapacity() : MaxActiveCannons;
}

// The common path of all cannon and sail changes. The change argument points to a Loadout method,
// which works on active and stored items together; when it returns false, neither synced list is
// touched, so a refused move can't leave items counted on one side only.
static bool Change(SyncedList<InventoryItemData>& active, SyncedList<InventoryItemData>& storage,
                   int limit, auto change, const auto&... args) {
  Loadout loadout{active.Items(), storage.Items(), limit};
  if (!(loadout.*change)(args...)) return false;
  active.Assign(loadout.active);
  storage.Assign(loadout.storage);
  return true;
}

// The type_identity_t keeps the arguments out of template deduction, so Args comes from the method
// pointer alone. Without it a literal such as "cannon_50pound" would be deduced as a char array
// and clash with the method's own parameter type.
template <class... Args>
bool PlayerInventory::ChangeCannons(bool (Loadout::*change)(Args...),
                                    const std::type_identity_t<Args>&... args) {
  return Change(activeItems, storageItems, GetMaxActiveCannons(), change, args...);
}

template <class... Args>
bool PlayerInventory::ChangeSails(bool (Loadout::*change)(Args...),
                                  const std::type_identity_t<Args>&... args) {
  return Change(equippedSails, storageSails, MaxActiveSails, change, args...);
}

// Overload for synced lists: it changes a plain ItemList and assigns the result in one step.
static void AddItems(SyncedList<InventoryItemData>& list, const std::string& itemId, int quantity) {
  ItemList items = list.Items();
  AddItems(items, itemId, quantity);
  list.Assign(items);
}

// Only the active cannons go into this Loadout, since what lies in storage has no say in the mix.
bool PlayerInventory::CanMixWithActiveCannons(std::string_view itemId) const {
  return IsValidCannon(itemId) && Loadout{activeItems.Items()}.GoesWithActive(itemId);
}

void PlayerInventory::AddToStorage(const std::string& itemId, int quantity) {
  if (ServerOnly()) AddItems(storageItems, itemId, quantity);
}

// Unlike MoveToActive this takes nothing from storage and doesn't ask the combat lock, so new
// cannons can arrive during a fight.
bool PlayerInventory::AddToActive(const std::string& itemId, int quantity) {
  return ServerOnly() && IsValidCannon(itemId) &&
         ChangeCannons(&Loadout::AddActive, itemId, quantity);
}

bool PlayerInventory::MoveToActive(const std::string& itemId, int quantity) {
  return ServerOnly() && !IsEquipmentLockedByCombat() && IsValidCannon(itemId) &&
         ChangeCannons(&Loadout::Equip, itemId, quantity);
}

// The id isn't tested with IsValidCannon here, as it is on the way up.
bool PlayerInventory::MoveToStorage(const std::string& itemId, int quantity) {
  return ServerOnly() && !IsEquipmentLockedByCombat() &&
         ChangeCannons(&Loadout::Store, itemId, quantity);
}

bool PlayerInventory::MoveAllToActive() {
  if (!ServerOnly() || IsEquipmentLockedByCombat()) return false;
  // Both results are kept in variables so that the second call runs in any case; written directly
  // as one || expression, a success with the heavy cannons would skip the light ones. The order
  // gives the heavy ones the first claim on the room.
  const bool heavy = ChangeCannons(&Loadout::EquipAll, "cannon_50pound");
  const bool light = ChangeCannons(&Loadout::EquipAll, "cannon_30pound");
  return heavy || light;
}

void PlayerInventory::MoveAllToStorage() {
  // The same operation as in EnforceActiveCannonCapacity, with 0 cannons allowed to stay.
  if (ServerOnly() && !IsEquipmentLockedByCombat()) ChangeCannons(&Loadout::StoreAbove, 0);
}

void PlayerInventory::RemoveAllFromStorage(const std::string& itemId) {
  if (!ServerOnly()) return;
  ItemList stored = storageItems.Items();
  // INT32_MAX asks for more than can be there, so the whole stack goes, and the return value tells
  // how many that was. Active cannons of the same id stay.
  const int count = TakeUpTo(stored, itemId, INT32_MAX);
  storageItems.Assign(stored);
  if (count > 0) Log("DELETED old cannon from storage: ", itemId, " x", count);
}

// Leaves out the combat lock on purpose of the limit: a capacity that has shrunk takes effect
// during a fight too.
void PlayerInventory::EnforceActiveCannonCapacity() {
  if (ServerOnly()) ChangeCannons(&Loadout::StoreAbove, GetMaxActiveCannons());
}

// The market is only tested for null, never read. Each getter in the header works the statistics
// out afresh, so keep that in mind before calling several of them in a loop.
CannonStatistics PlayerInventory::Statistics(const MarketUI* market) const {
  return market ? CannonStatistics::Of(activeItems.Items()) : CannonStatistics();
}

float PlayerInventory::GetCritMultiplier() const {
  const auto* cannons = Get<NpcClickAttack>();
  return cannons ? cannons->critMultiplier : 1;
}

float PlayerInventory::GetSailBonusPercent(std::string_view sailId) {
  const auto* sail = FindWare(ItemCatalogue::sailMarketItems, &SailItemDef::sailId, sailId);
  return sail ? sail->speedBonusPercent : 0;
}

// Sail bonuses add up first, then the elite ship multiplies the sum. Three sails of 10 percent
// with an elite factor of 1.2 give (1 + 30 / 100) * 1.2 = 1.56. Sails that the catalogue doesn't
// know add 0.
float PlayerInventory::GetSailSpeedMultiplier() const {
  float bonus = 0;
  for (const auto& [sailId, quantity] : equippedSails)
    bonus += float(quantity) * GetSailBonusPercent(sailId);
  const auto* elite = Get<PlayerElite>();
  return (1 + bonus / 100) * (elite ? elite->GetSpeedMultiplier() : 1);
}

void PlayerInventory::AddSailToStorage(const std::string& itemId, int quantity) {
  if (ServerOnly()) AddItems(storageSails, itemId, quantity);
}

bool PlayerInventory::AddSailToEquipped(const std::string& itemId, int quantity) {
  return ServerOnly() && ChangeSails(&Loadout::AddActive, itemId, quantity);
}

bool PlayerInventory::MoveSailToEquipped(const std::string& itemId, int quantity) {
  return ServerOnly() && !IsEquipmentLockedByCombat() &&
         ChangeSails(&Loadout::Equip, itemId, quantity);
}

bool PlayerInventory::MoveSailToStorage(const std::string& itemId, int quantity) {
  return ServerOnly() && !IsEquipmentLockedByCombat() &&
         ChangeSails(&Loadout::Store, itemId, quantity);
}

void PlayerInventory::MoveAllSailsToEquipped() {
  if (!ServerOnly() || IsEquipmentLockedByCombat()) return;
  // A copy, because each ChangeSails below assigns storageSails anew while the loop is still going
  // through the ids.
  const ItemList stored = storageSails.Items();
  // Testing and then decrementing visits 2, 1, 0 for three entries and nothing for an empty list.
  // A test for i >= 0 would never end, as size_t has no negative values.
  for (size_t i = stored.size(); i-- > 0;)  // those that came last are the first to go up
    if (IsValidSail(stored[i].itemId)) ChangeSails(&Loadout::EquipAll, stored[i].itemId);
}

void PlayerInventory::MoveAllSailsToStorage() {
  if (ServerOnly() && !IsEquipmentLockedByCombat()) ChangeSails(&Loadout::StoreAbove, 0);
}

void PlayerInventory::AddAmmo(const std::string& ammoId, int quantity) {
  if (ServerOnly()) stock.Add(stock.Ammo, ammoId, quantity);
}
// The caller must go by the returned number, not by what it asked for: with 3 left and 5 wanted it
// gets 3, and off the server 0.
int PlayerInventory::ConsumeAmmo(std::string_view ammoId, int quantity) {
  return ServerOnly() ? stock.TakeUpTo(stock.Ammo, ammoId, quantity) : 0;
}

void PlayerInventory::AddHarpoon(const std::string& harpoonId, int quantity) {
  if (ServerOnly()) stock.Add(stock.Harpoons, harpoonId, quantity);
}
int PlayerInventory::ConsumeHarpoon(std::string_view harpoonId, int quantity) {
  return ServerOnly() ? stock.TakeUpTo(stock.Harpoons, harpoonId, quantity) : 0;
}

void PlayerInventory::AddRocket(const std::string& rocketId, int quantity) {
  if (ServerOnly()) stock.Add(stock.Rockets, rocketId, quantity);
}
int PlayerInventory::ConsumeRocket(std::string_view rocketId, int quantity) {
  return ServerOnly() ? stock.TakeUpTo(stock.Rockets, rocketId, quantity) : 0;
}

void PlayerInventory::AddEquipment(const std::string& itemId, int quantity) {
  if (ServerOnly()) stock.Add(stock.Equipment, itemId, quantity);
}
bool PlayerInventory::ConsumeEquipment(std::string_view itemId, int amount) {
  if (!ServerOnly()) return false;
  // Nothing to pay counts as paid, so callers needn't treat a cost of zero apart.
  if (amount <= 0) return true;
  if (!stock.Take(stock.Equipment, itemId, amount)) return false;
  // Using up the last piece also turns the switch off; otherwise pieces added later would start
  // working at once. Ids without a switch pass through SetEquipmentActive unchanged.
  if (!HasEquipment(itemId)) SetEquipmentActive(itemId, false);
  return true;
}

void PlayerInventory::RequestConsumableResync() {
  if (IsLocalPlayer()) CmdRequestConsumableResync();
}

// A request within the interval after an accepted one is dropped, not queued. An accepted one only
// marks the stock; OnLateUpdate does the sending.
void PlayerInventory::ServerResync() {
  if (resync.TryBegin(resyncInterval)) stock.TellOwnerSoon();
}

// Switching on needs at least one piece in stock, switching off works regardless. Ids other than
// these two are ignored.
void PlayerInventory::SetEquipmentActive(std::string_view itemId, bool active) {
  if (!ServerOnly()) return;
  if (itemId == "equip_gunpowder") gunpowderActive = active && HasEquipment(itemId);
  if (itemId == "equip_armor") armorActive = active && HasEquipment(itemId);
}

bool PlayerInventory::IsEquipmentActive(std::string_view itemId) const {
  return itemId == "equip_gunpowder" ? gunpowderActive : itemId == "equip_armor" && armorActive;
}

// A percentage to add, so 0 is neutral; GetArmorDamageReduction gives a factor, where 1 is neutral
// and 0.9 turns 1000 damage into 900. Don't treat the two alike.
float PlayerInventory::GetGunpowderDamageBonus() const {
  return gunpowderActive && HasEquipment("equip_gunpowder") ? 10 : 0;
}

float PlayerInventory::GetArmorDamageReduction() const {
  return armorActive && HasEquipment("equip_armor") ? 0.9f : 1;
}

// With the booster the range becomes 11 + 4 = 15, however many boosters there are. Without it the
// identity keeps the range it has, so this never lowers one.
static void ApplyVisionRange(const PlayerInventory& inventory) {
  if (auto* identity = inventory.Get<NetIdentity>(); identity && inventory.GetVisionRangeBonus())
    identity->visionRange = usualVisionRange + inventory.GetVisionRangeBonus();
}

void PlayerInventory::AddBooster(const std::string& itemId, int quantity) {
  if (!ServerOnly()) return;
  AddItems(boosters, itemId, quantity);
  ApplyVisionRange(*this);
}

bool PlayerInventory::IsPremium() const { return UtcSeconds() < premiumUntilUnix; }

float PlayerInventory::GetPremiumSecondsRemaining() const {
  // Subtracts as integers before converting: a float holds whole numbers exactly only up to
  // 16,777,216, and Unix seconds are far beyond that.
  return IsPremium() ? float(premiumUntilUnix - UtcSeconds()) : 0;
}

// Counts from the later of now and the present end: with 1000 seconds left, a grant of 500 makes
// 1500, while an expired time starts from now. The unary plus reads the plain int64_t out of the
// Synced, as std::max needs two arguments of one type.
void PlayerInventory::ServerGrantPremiumSeconds(int64_t seconds) {
  if (ServerOnly())
    premiumUntilUnix = AddSaturated(std::max(UtcSeconds(), +premiumUntilUnix), seconds);
}

int PlayerInventory::EquippedPirateCount() const {
  return AddSaturated(+equippedPirates, +equippedPiratesLevel2);
}
// The count already has each level 2 pirate once, so adding them again makes them double: 10 plain
// and 5 of level 2 give a count of 15 and a power of 20.
int PlayerInventory::EquippedPiratePower() const {
  return AddSaturated(EquippedPirateCount(), +equippedPiratesLevel2);
}
int PlayerInventory::StoragePirateCount() const {
  return AddSaturated(+storagePirates, +storagePiratesLevel2);
}
int PlayerInventory::TotalPirates() const {
  return AddSaturated(EquippedPirateCount(), StoragePirateCount());
}

void PlayerInventory::AddPirates(int count, bool level2) {
  if (!ServerOnly() || count <= 0) return;
  auto& stored = level2 ? storagePiratesLevel2 : storagePirates;
  stored = AddSaturated(+stored, count);
}

// Moves what there is, up to count, and returns false if that is nothing. A negative count also
// ends here, so it can't move pirates the other way.
static bool MovePirates(Synced<int>& from, Synced<int>& to, int count) {
  count = std::min(count, +from);
  if (count <= 0) return false;
  from -= count;
  to = AddSaturated(+to, count);
  return true;
}

bool PlayerInventory::MovePiratesToEquipped(int count, bool level2) {
  if (!ServerOnly()) return false;
  // Both levels share the 240 places. With 230 equipped and 20 asked for, 10 go; with no room left
  // the count is 0 and the move is refused.
  count = std::min(count, MaxEquippedPirates - EquippedPirateCount());
  return level2 ? MovePirates(storagePiratesLevel2, equippedPiratesLevel2, count)
                : MovePirates(storagePirates, equippedPirates, count);
}

// Say 30 are asked for, storage has 20 of level 2, and there is room for 25: first the 20 go, then
// 5 of the remaining 10. The second call counts the room again, so it must come after the first,
// and one success is enough for true.
bool PlayerInventory::MovePiratesToEquipped(int count) {
  if (!ServerOnly()) return false;
  const int strong = std::min(count, +storagePiratesLevel2);
  const bool haveStrongMoved = MovePiratesToEquipped(strong, true);
  return MovePiratesToEquipped(count - strong, false) || haveStrongMoved;
}

bool PlayerInventory::MovePiratesToStorage(int count, bool level2) {
  if (!ServerOnly()) return false;
  return level2 ? MovePirates(equippedPiratesLevel2, storagePiratesLevel2, count)
                : MovePirates(equippedPirates, storagePirates, count);
}

bool PlayerInventory::MovePiratesToStorage(int count) {
  if (!ServerOnly()) return false;
  const int strong = std::min(count, +equippedPiratesLevel2);
  const bool haveStrongMoved = MovePiratesToStorage(strong, true);
  return MovePiratesToStorage(count - strong, false) || haveStrongMoved;
}

void PlayerInventory::MoveAllPiratesToEquipped() { MovePiratesToEquipped(StoragePirateCount()); }
void PlayerInventory::MoveAllPiratesToStorage() { MovePiratesToStorage(EquippedPirateCount()); }

void PlayerInventory::AddCrewEquip(const std::string& itemId, int quantity) {
  if (ServerOnly()) AddItems(crewEquipment, itemId, quantity);
}

void PlayerInventory::ClearAllCrewEquip() {
  if (ServerOnly()) crewEquipment.Clear();
}

// The member pointer picks which value to add up, so protection and bonus share the loop. It sums
// in 64 bits, and AddSaturated brings the total back into the range of int. Pieces missing from
// the catalogue count nothing.
static int Sum(const SyncedList<InventoryItemData>& crewEquipment, int CrewEquipItemDef::*value) {
  int64_t sum = 0;
  for (const auto& [crewId, quantity] : crewEquipment)
    if (auto* piece = FindWare(ItemCatalogue::crewMarketItems, &CrewEquipItemDef::crewId, crewId))
      sum += int64_t(quantity) * (piece->*value);
  return AddSaturated(0, sum);
}
int PlayerInventory::GetTotalBoardingProtection() const {
  return Sum(crewEquipment, &CrewEquipItemDef::boardingProtection);
}
int PlayerInventory::GetTotalBoardingBonus() const {
  return Sum(crewEquipment, &CrewEquipItemDef::boardingBonus);
}

// What is left of stored items: those that there still are.
static ItemList Known(const ItemList& stored, bool (*isKnown)(std::string_view itemId)) {
  // Dropped ids are also gone from the next save, since AddTo writes the live lists.
  ItemList items;
  for (const auto& [itemId, quantity] : stored)
    if (isKnown(itemId)) AddItems(items, itemId, quantity);
  return items;
}

void PlayerInventory::Apply(const PlayerState& stored) {
  if (!ServerOnly()) return;
  const Loadout cannons =
      LoadCannons(stored.activeItems, stored.storageItems, GetMaxActiveCannons());
  activeItems.Assign(cannons.active);
  storageItems.Assign(cannons.storage);
  equippedSails.Assign(Known(stored.equippedSails, IsValidSail));
  storageSails.Assign(Known(stored.storageSails, IsValidSail));
  crewEquipment.Assign(Known(stored.crewEquipment, IsValidCrewEquip));
  boosters.Assign(Known(stored.boosters, IsValidBooster));
  // Ammunition ids are all kept, without a check like that of the other kinds.
  stock.Replace(stock.Ammo, Known(stored.ammoItems, [](std::string_view) { return true; }));
  stock.Replace(stock.Equipment, Known(stored.equipmentItems, IsValidEquipment));
  stock.Replace(stock.Harpoons, Known(stored.harpoonItems, IsValidHarpoon));
  stock.Replace(stock.Rockets, Known(stored.rocketItems, IsValidRocket));
  // Must follow the loading of the equipment: SetEquipmentActive looks at the stock, and with an
  // empty one both switches would stay off.
  SetEquipmentActive("equip_gunpowder", stored.gunpowderActive);
  SetEquipmentActive("equip_armor", stored.armorActive);

  equippedPirates = std::clamp(stored.pirateCount, 0, MaxEquippedPirates);
  // Level 2 gets the places that level 1 leaves, so equippedPirates must be set first: with 200 of
  // those, at most 40 fit.
  equippedPiratesLevel2 =
      std::clamp(stored.pirateLevel2Count, 0, MaxEquippedPirates - equippedPirates);
  // Negative numbers become 0. For old saves the rule below then overwrites the plain storage: a
  // single number of 300 has put 240 on board, and 60 go here.
  storagePirates = std::max(stored.pirateStorage, 0);
  storagePiratesLevel2 = std::max(stored.pirateLevel2Storage, 0);
  // Old saves have one number for all pirates.
  if (std::max({stored.pirateStorage, stored.pirateLevel2Count, stored.pirateLevel2Storage}) <= 0)
    storagePirates = std::max(stored.pirateCount - MaxEquippedPirates, 0);

  premiumUntilUnix = stored.premiumUntilUnix;
  // Comes after the stored end is in place, so the trial extends premium time that is still
  // running. The mark set next is saved by AddTo and prevents a second grant.
  if (!stored.premiumTrialGranted) ServerGrantPremiumSeconds(premiumTrialSeconds);
  premiumTrialGranted = true;

  // The last two steps need the boosters and sails loaded above.
  ApplyVisionRange(*this);
  if (auto* ship = Get<ShipRouteMove>()) ship->ApplySailSpeedBonus(GetSailSpeedMultiplier());
}

void PlayerInventory::AddTo(PlayerSavePayload& player) const {
  player.activeItems = activeItems.Items();
  player.storageItems = storageItems.Items();
  player.equippedSails = equippedSails.Items();
  player.storageSails = storageSails.Items();
  player.crewEquipment = crewEquipment.Items();
  player.boosters = boosters.Items();
  player.ammoItems = stock.Items(stock.Ammo);
  player.equipmentItems = stock.Items(stock.Equipment);
  player.harpoonItems = stock.Items(stock.Harpoons);
  player.rocketItems = stock.Items(stock.Rockets);
  player.gunpowderActive = gunpowderActive;
  player.armorActive = armorActive;
  // These two hold only the equipped pirates; those in storage have their own fields.
  player.pirateCount = equippedPirates;
  player.pirateLevel2Count = equippedPiratesLevel2;
  player.pirateStorage = storagePirates;
  player.pirateLevel2Storage = storagePiratesLevel2;
  player.premiumUntilUnix = premiumUntilUnix;
  player.premiumTrialGranted = premiumTrialGranted;
}

// One kind of goods is enough: an item, pirates of either level, or premium time.
bool PlayerInventory::Keeps(const Goods& goods) const {
  return !goods.items.empty() || goods.pirates || goods.piratesLevel2 || goods.premiumSeconds;
}
