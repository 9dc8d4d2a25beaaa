#pragma once
#include "engine/cooldown.h"
#include "net/net_call.h"

// Takes the orders by which a captain mounts cannons and sets sails. The server hears one in 1.5
// seconds, and none that changes anything in a fight. It says why only if the player could not
// know.
class ShipMenuUI final : public NetComponent {
 public:
  using MoveCommand = Command<std::string, int>;  // what, and how many
  MoveCommand CmdMoveCannonsToActive{this, &ShipMenuUI::MoveCannonsToActive};
  MoveCommand CmdMoveCannonsToStorage{this, &ShipMenuUI::MoveCannonsToStorage};
  MoveCommand CmdMoveSailToEquipped{this, &ShipMenuUI::MoveSailToEquipped};
  MoveCommand CmdMoveSailToStorage{this, &ShipMenuUI::MoveSailToStorage};
  Command<> CmdEquipAllCannons{this, &ShipMenuUI::EquipAllCannons};
  Command<> CmdEjectAllCannons{this, &ShipMenuUI::EjectAllCannons};
  Command<> CmdEquipAllSails{this, &ShipMenuUI::EquipAllSails};
  Command<> CmdEjectAllSails{this, &ShipMenuUI::EjectAllSails};
  // The player is asked how many to move, unless he is in a fight: id, fromStorage, isSail.
  Command<std::string, bool, bool> CmdTryOpenMovePopup{this, &ShipMenuUI::TryOpenMovePopup};

  // On the owner's client: moves whatever fits, from storage or back there.
  void MoveAll(bool fromStorage, bool isSail);

 private:
  void MoveCannonsToActive(std::string itemId, int quantity);
  void MoveCannonsToStorage(std::string itemId, int quantity);
  void MoveSailToEquipped(std::string itemId, int quantity);
  void MoveSailToStorage(std::string itemId, int quantity);
  void EquipAllCannons();
  void EjectAllCannons();
  void EquipAllSails();
  void EjectAllSails();
  void TryOpenMovePopup(std::string itemId, bool fromStorage, bool isSail);
  bool MayChange(bool isSound = true);
  bool IsRefusedInCombat() const;
  void ConfirmChange() const;
  void ConfirmSails() const;

  int CountMovable(const std::string& itemId, bool fromStorage, bool isSail) const;
  void OpenMovePopup(std::string itemId, bool fromStorage, bool isSail);
  void ShowEquipmentChangeCharge();
  void ShowEquipmentCombatLock();
  void ShowMixedCannonTypesError();
  ToClient<> TargetShowEquipmentChangeCharge{this, &ShipMenuUI::ShowEquipmentChangeCharge};
  ToClient<> TargetShowEquipmentCombatLock{this, &ShipMenuUI::ShowEquipmentCombatLock};
  ToClient<> TargetShowMixedCannonTypesError{this, &ShipMenuUI::ShowMixedCannonTypesError};
  ToClient<std::string, bool, bool> TargetOpenMovePopupFromDrag{this, &ShipMenuUI::OpenMovePopup};

  static constexpr double pauseBetweenChanges = 1.5;
  Cooldown changing;  // on the client, too: what would be refused isn't sent
};
