#pragma once
#include "engine/cooldown.h"
#include "net/net_call.h"

// Takes the orders by which a player changes ships. Nothing answers a refused one; an accepted one
// keeps the cannons busy for a moment. Ships are changed at rest: one that sails is brought to a
// stop first.
class InventoryUI final : public NetComponent {
 public:
  // By level: sail with a ship's stats, show its look, or both.
  Command<int> CmdEquipElite{this, &InventoryUI::OnEquipElite};
  Command<int> CmdWearElite{this, &InventoryUI::OnWearElite};
  Command<int> CmdSelectEliteDesign{this, &InventoryUI::OnSelectEliteDesign};

 private:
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
