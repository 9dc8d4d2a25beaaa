#pragma once
#include "engine/cooldown.h"
#include "net/net_call.h"
#include "net/synced.h"
#include "persistence/player_snapshot.h"
#include "player/cannon_statistics.h"
#include "player/consumable_stock.h"
#include "player/item_kinds.h"
#include "player/loadout.h"

class MarketUI;

// What a player owns besides money and elite ships. The server changes it, on the word of the
// commands and rewards that call these operations; the player's own client sees a copy, nobody
// else does. Refusals are a plain false. Who changes something for a request marks the player
// dirty.
class PlayerInventory : public NetComponent, public SavedPart, public ItemKinds {
 public:
  static constexpr int MaxActiveCannons = 75;  // of a ship without elite ships
  static constexpr int MaxActiveSails = 3;
  static constexpr int MaxEquippedPirates = 240;

  // Each id stands once in a list.
  SyncedList<InventoryItemData> activeItems{this}, storageItems{this};  // cannons
  SyncedList<InventoryItemData> equippedSails{this}, storageSails{this};
  SyncedList<InventoryItemData> crewEquipment{this}, boosters{this};

  Synced<int> equippedPirates{this}, storagePirates{this};
  Synced<int> equippedPiratesLevel2{this}, storagePiratesLevel2{this};
  Synced<bool> gunpowderActive{this}, armorActive{this};
  Synced<int64_t> premiumUntilUnix{this};  // 0 = none

  // Whoever has just fought can't change cannons or sails.
  bool IsEquipmentLockedByCombat() const;

  // Cannons. The capacity is that of the elite ship.
  int GetMaxActiveCannons() const;
  int GetActiveCount() const { return CountAll(activeItems.Items()); }
  bool CanMixWithActiveCannons(std::string_view itemId) const;
  void AddToStorage(const std::string& itemId, int quantity);
  bool AddToActive(const std::string& itemId, int quantity);
  bool MoveToActive(const std::string& itemId, int quantity);
  bool MoveToStorage(const std::string& itemId, int quantity);
  bool MoveAllToActive();  // those that do damage, the heavy ones first
  void MoveAllToStorage();
  void RemoveAllFromStorage(const std::string& itemId);
  void EnforceActiveCannonCapacity();

  // How the active cannons shoot together; without a market, as if there were none.
  int GetActiveDamage(const MarketUI* market) const { return Statistics(market).damage; }
  float GetMaxRange(const MarketUI* market) const { return Statistics(market).range; }
  float GetWeightedCritChance(const MarketUI* market) const {
    return Statistics(market).critChance;
  }
  float GetEffectiveReload(const MarketUI* market) const { return Statistics(market).reloadTime; }
  float GetWeightedHitProbability(const MarketUI* market) const {
    return Statistics(market).hitProbability;
  }
  float GetCritMultiplier() const;

  // Sails. Who changes them applies the new speed with ShipRouteMove::ApplySailSpeedBonus.
  int GetEquippedSailCount() const { return CountAll(equippedSails.Items()); }
  bool CanAddSail(int count) const { return GetEquippedSailCount() + count <= MaxActiveSails; }
  static float GetSailBonusPercent(std::string_view sailId);
  float GetSailSpeedMultiplier() const;  // with the elite ship's share
  void AddSailToStorage(const std::string& itemId, int quantity);
  bool AddSailToEquipped(const std::string& itemId, int quantity);
  bool MoveSailToEquipped(const std::string& itemId, int quantity);
  bool MoveSailToStorage(const std::string& itemId, int quantity);
  void MoveAllSailsToEquipped();
  void MoveAllSailsToStorage();

  // Ammunition, with the stones "speed_stone" and "seer_vision", and what else is used up. Up to
  // as many as asked for are consumed; of equipment, exactly as many or none.
  int GetAmmoCount(std::string_view ammoId) const { return stock.Count(stock.Ammo, ammoId); }
  bool HasAmmo(std::string_view ammoId) const { return GetAmmoCount(ammoId) > 0; }
  void AddAmmo(const std::string& ammoId, int quantity);
  int ConsumeAmmo(std::string_view ammoId, int quantity);

  int GetHarpoonCount(std::string_view id) const { return stock.Count(stock.Harpoons, id); }
  bool HasHarpoon(std::string_view harpoonId) const { return GetHarpoonCount(harpoonId) > 0; }
  void AddHarpoon(const std::string& harpoonId, int quantity);
  int ConsumeHarpoon(std::string_view harpoonId, int quantity);

  int GetRocketCount(std::string_view rocketId) const {
    return stock.Count(stock.Rockets, rocketId);
  }
  bool HasRocket(std::string_view rocketId) const { return GetRocketCount(rocketId) > 0; }
  void AddRocket(const std::string& rocketId, int quantity);
  int ConsumeRocket(std::string_view rocketId, int quantity);

  int GetEquipmentCount(std::string_view id) const { return stock.Count(stock.Equipment, id); }
  bool HasEquipment(std::string_view itemId) const { return GetEquipmentCount(itemId) > 0; }
  void AddEquipment(const std::string& itemId, int quantity);
  bool ConsumeEquipment(std::string_view itemId, int amount);

  // On the owner's client: asks for the newest counts of all these, for a screen that opens.
  void RequestConsumableResync();

  // Gunpowder and armour work while they are switched on and last.
  void SetEquipmentActive(std::string_view itemId, bool active);
  bool IsEquipmentActive(std::string_view itemId) const;
  float GetGunpowderDamageBonus() const;  // percent
  float GetArmorDamageReduction() const;  // factor

  // Boosters last for ever.
  int GetBoosterCount(std::string_view id) const { return CountOf(boosters.Items(), id); }
  bool HasBooster(std::string_view itemId) const { return GetBoosterCount(itemId) > 0; }
  void AddBooster(const std::string& itemId, int quantity);
  float GetGunnerDamageBonus() const { return HasBooster("booster_gunner") ? 5 : 0; }  // percent
  int GetVisionRangeBonus() const { return HasBooster("booster_vision") ? 4 : 0; }

  bool IsPremium() const;
  float GetPremiumSecondsRemaining() const;
  void ServerGrantPremiumSeconds(int64_t seconds);  // from now, or from the end of a running one

  // Pirates board other ships, or wait in storage. One of level 2 fights like two.
  int EquippedPirateCount() const;
  int EquippedPiratePower() const;
  int StoragePirateCount() const;
  int TotalPirates() const;
  void AddPirates(int count, bool level2 = false);
  bool MovePiratesToEquipped(int count, bool level2);
  bool MovePiratesToEquipped(int count);  // those of level 2 first
  bool MovePiratesToStorage(int count, bool level2);
  bool MovePiratesToStorage(int count);
  void MoveAllPiratesToEquipped();
  void MoveAllPiratesToStorage();

  int GetCrewEquipCount(std::string_view id) const { return CountOf(crewEquipment.Items(), id); }
  void AddCrewEquip(const std::string& itemId, int quantity);
  void ClearAllCrewEquip();
  int GetTotalBoardingProtection() const;
  int GetTotalBoardingBonus() const;

  // Takes over what is stored of the player. The elite ship must be in place: it has the room for
  // the cannons.
  void Apply(const PlayerState& stored);
  void AddTo(PlayerSavePayload& player) const override;
  bool Keeps(const Goods& goods) const override;
  void TakeOver(const PlayerState& player, bool) override { Apply(player); }

  void OnCreate() override { syncToOwnerOnly = true; }
  void OnLateUpdate() override { stock.TellOwnerWhenDue(); }
  void OnLocalPlayerStart() override { RequestConsumableResync(); }

 private:
  CannonStatistics Statistics(const MarketUI* market) const;
  template <class... Args>
  bool ChangeCannons(bool (Loadout::*change)(Args...), const std::type_identity_t<Args>&... args);
  template <class... Args>
  bool ChangeSails(bool (Loadout::*change)(Args...), const std::type_identity_t<Args>&... args);
  void ServerResync();

  ConsumableStock stock{this};
  Cooldown resync;
  bool premiumTrialGranted = false;
  Command<> CmdRequestConsumableResync{this, &PlayerInventory::ServerResync};
};
