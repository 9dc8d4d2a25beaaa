#pragma once
#include "engine/cooldown.h"
#include "net/net_call.h"

// Takes the orders by which a player changes cannons and ships. Nothing answers a refused one; an
// accepted one keeps the cannons busy for a moment. Ships are changed at rest: one that sails is
// brought to a stop first.
class InventoryUI final : public NetComponent {
 public:
  Command<std::string, int> CmdMoveToStorage{this, &InventoryUI::MoveToStorage};
  Command<std::string, int> CmdMoveToActive{this, &InventoryUI::MoveToActive};
  Command<std::string> CmdDeleteOldCannon{this, &InventoryUI::DeleteOldCannon};
  Command<> CmdEquipAll{this, &InventoryUI::EquipAll};
  Command<> CmdEjectAll{this, &InventoryUI::EjectAll};

  // By level: sail with a ship's stats, show its look, or both.
  Command<int> CmdEquipElite{this, &InventoryUI::OnEquipElite};
  Command<int> CmdWearElite{this, &InventoryUI::OnWearElite};
  Command<int> CmdSelectEliteDesign{this, &InventoryUI::OnSelectEliteDesign};

  // On the owner's client. Nothing shows the inventory yet, but its counts are the newest.
  void ToggleInventory();
  bool showInventory = false;

 private:
  void MoveToStorage(std::string itemId, int quantity);
  void MoveToActive(std::string itemId, int quantity);
  void DeleteOldCannon(std::string itemId);
  void EquipAll();
  void EjectAll();

  using Change = void (InventoryUI::*)(int level);
  void OnEquipElite(int level) { ChangeElite(equipping, &InventoryUI::Equip, level); }
  void OnWearElite(int level) { ChangeElite(wearing, &InventoryUI::Wear, level); }
  void OnSelectEliteDesign(int level) { ChangeElite(selecting, &InventoryUI::Select, level); }
  void ChangeElite(Cooldown& cooldown, Change change, int level);
  Routine ChangeAtRest(Change change, int level);
  void Equip(int level);
  void Wear(int level);
  void Select(int level);

  void ConfirmChange() const;
  void ShowEquipmentChangeCharge();
  ToClient<> TargetShowEquipmentChangeCharge{this, &InventoryUI::ShowEquipmentChangeCharge};

  Cooldown equipping, wearing, selecting;
};
