#pragma once
#include "engine/cooldown.h"
#include "net/net_call.h"

// Takes the orders by which a captain calls his pirates aboard or sends them into storage, in a
// fight too. The server hears one in 1.5 seconds. It gives no answer: the counts tell.
class CrewMenuUI final : public NetComponent {
 public:
  using MoveCommand = Command<std::string, int>;  // "pirate_l1", "pirate_l2" or any, and how many
  MoveCommand CmdMovePiratesToEquipped{this, &CrewMenuUI::MovePiratesToEquipped};
  MoveCommand CmdMovePiratesToStorage{this, &CrewMenuUI::MovePiratesToStorage};
  Command<> CmdEquipAllPirates{this, &CrewMenuUI::EquipAllPirates};
  Command<> CmdEjectAllPirates{this, &CrewMenuUI::EjectAllPirates};

  // On the owner's client: sends them aboard or into storage. False: he must wait a moment.
  bool Move(const std::string& pirateId, int count, bool isAboard);
  void MoveAll(bool isAboard);

 private:
  void MovePiratesToEquipped(std::string pirateId, int count);
  void MovePiratesToStorage(std::string pirateId, int count);
  void EquipAllPirates();
  void EjectAllPirates();
  bool MayMove(int count = 1);

  static constexpr double pauseBetweenOrders = 1.5;
  Cooldown ordering;  // on the client, too: what would be refused isn't sent
};
