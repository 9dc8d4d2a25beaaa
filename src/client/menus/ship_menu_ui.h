#pragma once
#include "engine/cooldown.h"
#include "net/net_call.h"

struct UsernameChangeResult;

// Takes the orders that a captain gives in the ship menu. Of each kind the server hears one in 1.5
// seconds.
class ShipMenuUI final : public NetComponent {
 public:
  // Cannons and sails: none is changed in a fight. The server says why only if the player could not
  // know.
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

  // The badge beside the name: that of the battle points, that of the first players, or none.
  Command<bool, bool> CmdSetBadgeVisibility{this, &ShipMenuUI::SetBadgeVisibility};
  // Once in 7 days. Answered also while the player loads.
  Command<std::string> CmdRequestUsernameChange{this, &ShipMenuUI::RequestUsernameChange,
                                                NetCall::OwnerAnyTime};

  // On the owner's client.
  void MoveAll(bool fromStorage, bool isSail);              // whatever fits, or back into storage
  bool ShowBadge(bool isBattlePoints, bool isEarlyPirate);  // false: too soon after the last one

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

  void SetBadgeVisibility(bool isBattlePoints, bool isEarlyPirate);
  void RequestUsernameChange(std::string newUsername);
  void AnswerUsernameChange(const UsernameChangeResult& result);

  int CountMovable(const std::string& itemId, bool fromStorage, bool isSail) const;
  void OpenMovePopup(std::string itemId, bool fromStorage, bool isSail);
  void ShowEquipmentChangeCharge();
  void ShowEquipmentCombatLock();
  void ShowMixedCannonTypesError();
  void OnUsernameChangeResponse(bool isChanged, std::string text, int64_t nextAllowedUnix,
                                std::string username);
  ToClient<> TargetShowEquipmentChangeCharge{this, &ShipMenuUI::ShowEquipmentChangeCharge};
  ToClient<> TargetShowEquipmentCombatLock{this, &ShipMenuUI::ShowEquipmentCombatLock};
  ToClient<> TargetShowMixedCannonTypesError{this, &ShipMenuUI::ShowMixedCannonTypesError};
  ToClient<std::string, bool, bool> TargetOpenMovePopupFromDrag{this, &ShipMenuUI::OpenMovePopup};
  ToClient<bool, std::string, int64_t, std::string> TargetUsernameChangeResponse{
      this, &ShipMenuUI::OnUsernameChangeResponse};

  static constexpr double pauseBetweenChanges = 1.5;
  // On the client, too: what would be refused isn't sent.
  Cooldown changing, choosingBadge, renaming;
};
