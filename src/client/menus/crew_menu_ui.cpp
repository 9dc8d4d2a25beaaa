/*
 * Carries a captain's crew orders from his client to the inventory on the server. Move and MoveAll
 * send a command if the client's pause is over; the server's methods check the pause again through
 * MayMove, change PlayerInventory and mark the object for saving.
 */
#include "client/menus/crew_menu_ui.h"

#include "engine/world.h"
#include "persistence/player_snapshot.h"
#include "player/player_inventory.h"

static const Registered<CrewMenuUI> registered;

// A forged order takes its time like any other.
bool CrewMenuUI::MayMove(int count) {
  // The pause is tried first because && stops at the first false: an order for 0 pirates is
  // refused but still starts the pause.
  return ordering.TryBegin(pauseBetweenOrders) && count >= 1 &&
         count <= PlayerInventory::MaxEquippedPirates;
}

static bool IsLevel(const std::string& pirateId) {
  return pirateId == "pirate_l1" || pirateId == "pirate_l2";
}

void CrewMenuUI::MovePiratesToEquipped(std::string pirateId, int count) {
  if (!MayMove(count)) return;
  auto& crew = *Get<PlayerInventory>();
  // Any other id means pirates of either level, and the inventory's version without a level is
  // called.
  if (IsLevel(pirateId) ? crew.MovePiratesToEquipped(count, pirateId == "pirate_l2")
                        : crew.MovePiratesToEquipped(count))
    MarkDirty(GetObject());
}

void CrewMenuUI::MovePiratesToStorage(std::string pirateId, int count) {
  if (!MayMove(count)) return;
  auto& crew = *Get<PlayerInventory>();
  if (IsLevel(pirateId) ? crew.MovePiratesToStorage(count, pirateId == "pirate_l2")
                        : crew.MovePiratesToStorage(count))
    MarkDirty(GetObject());
}

void CrewMenuUI::EquipAllPirates() {
  // The default count of 1 passes the range check, so only the pause decides.
  if (!MayMove()) return;
  Get<PlayerInventory>()->MoveAllPiratesToEquipped();
  MarkDirty(GetObject());
}

void CrewMenuUI::EjectAllPirates() {
  if (!MayMove()) return;
  Get<PlayerInventory>()->MoveAllPiratesToStorage();
  MarkDirty(GetObject());
}

bool CrewMenuUI::Move(const std::string& pirateId, int count, bool isAboard) {
  if (!ordering.TryBegin(pauseBetweenOrders)) return false;
  // A count of 0 or less sends nothing, yet the pause has begun and the result is true.
  if (count > 0) (isAboard ? CmdMovePiratesToEquipped : CmdMovePiratesToStorage)(pirateId, count);
  return true;
}

void CrewMenuUI::MoveAll(bool isAboard) {
  if (ordering.TryBegin(pauseBetweenOrders)) (isAboard ? CmdEquipAllPirates : CmdEjectAllPirates)();
}
