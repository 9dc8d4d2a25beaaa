/*
 * Carries out a captain's requests to change cannons, sails, badges and name. An equipment change
 * passes through MayChange, then asks the inventory to move the items, and ends in ConfirmChange
 * or, for sails, in ConfirmSails, which updates the speed first. A new name takes a longer way:
 * checks here, then an asynchronous call to the database, whose result finds the captain again by
 * account id. Equipment, badges and renaming each have a cooldown of their own, so that one
 * doesn't hold up another.
 */
#include <algorithm>

#include "client/menus/ship_menu_ui.h"
#include "engine/world.h"
#include "persistence/database_manager.h"
#include "player/player_inventory.h"
#include "world/ship_route_move.h"

static const Registered<ShipMenuUI> registered;

namespace {
// Looks at the form of the order alone: a valid cannon id and a quantity from 1 to
// MaxActiveCannons. Zero and negative numbers fail here, before the inventory sees them.
bool AreCannons(const std::string& itemId, int quantity) {
  return PlayerInventory::IsValidCannon(itemId) && quantity >= 1 &&
         quantity <= PlayerInventory::MaxActiveCannons;
}
bool AreSails(const std::string& itemId, int quantity) {
  return PlayerInventory::IsValidSail(itemId) && quantity >= 1 &&
         quantity <= PlayerInventory::MaxActiveSails;
}
}  // namespace

// A forged order takes its time like any other.
bool ShipMenuUI::MayChange(bool isSound) {
  // The order counts, since && stops at the first failure. The combat check comes last because it
  // sends a message, so an order within the pause or with a bad id or quantity ends silently.
  return changing.TryBegin(pauseBetweenChanges) && isSound && !IsRefusedInCombat();
}

// More than a question: when the answer is yes, the client is also told why, so callers simply
// return.
bool ShipMenuUI::IsRefusedInCombat() const {
  const bool isRefused = Get<PlayerInventory>()->IsEquipmentLockedByCombat();
  if (isRefused) TargetShowEquipmentCombatLock();
  return isRefused;
}

void ShipMenuUI::MoveCannonsToActive(std::string itemId, int quantity) {
  if (!MayChange(AreCannons(itemId, quantity))) return;
  auto& inventory = *Get<PlayerInventory>();
  // Asked before the move, so that a refused type leaves the inventory as it was.
  if (!inventory.CanMixWithActiveCannons(itemId)) return TargetShowMixedCannonTypesError();
  if (inventory.MoveToActive(itemId, quantity)) ConfirmChange();
}

void ShipMenuUI::MoveCannonsToStorage(std::string itemId, int quantity) {
  if (!MayChange(AreCannons(itemId, quantity))) return;
  if (Get<PlayerInventory>()->MoveToStorage(itemId, quantity)) ConfirmChange();
}

void ShipMenuUI::MoveSailToEquipped(std::string itemId, int quantity) {
  if (!MayChange(AreSails(itemId, quantity))) return;
  if (Get<PlayerInventory>()->MoveSailToEquipped(itemId, quantity)) ConfirmSails();
}

void ShipMenuUI::MoveSailToStorage(std::string itemId, int quantity) {
  if (!MayChange(AreSails(itemId, quantity))) return;
  if (Get<PlayerInventory>()->MoveSailToStorage(itemId, quantity)) ConfirmSails();
}

void ShipMenuUI::EquipAllCannons() {
  if (!MayChange()) return;
  auto& inventory = *Get<PlayerInventory>();
  // A single stored cannon that can't join the active ones refuses the whole order before anything
  // moves. Stored items that are not offensive cannons are passed over.
  const bool wouldMix = std::ranges::any_of(inventory.storageItems.Items(), [&](auto& stored) {
    return PlayerInventory::IsOffensiveCannon(stored.itemId) &&
           !inventory.CanMixWithActiveCannons(stored.itemId);
  });
  if (wouldMix) return TargetShowMixedCannonTypesError();
  if (inventory.MoveAllToActive()) ConfirmChange();
}

void ShipMenuUI::EjectAllCannons() {
  if (!MayChange()) return;
  Get<PlayerInventory>()->MoveAllToStorage();
  ConfirmChange();
}

void ShipMenuUI::EquipAllSails() {
  if (!MayChange()) return;
  Get<PlayerInventory>()->MoveAllSailsToEquipped();
  ConfirmSails();
}

void ShipMenuUI::EjectAllSails() {
  if (!MayChange()) return;
  Get<PlayerInventory>()->MoveAllSailsToStorage();
  ConfirmSails();
}

void ShipMenuUI::TryOpenMovePopup(std::string itemId, bool fromStorage, bool isSail) {
  // No quantity is known yet, so 1 stands in and only the id is really tested. Opening the popup
  // changes nothing and therefore doesn't start the pause between changes.
  if (!(isSail ? AreSails(itemId, 1) : AreCannons(itemId, 1)) || IsRefusedInCombat()) return;
  TargetOpenMovePopupFromDrag(itemId, fromStorage, isSail);
}

// Call this after the sails have moved, because the multiplier is read from the inventory as it is
// now.
void ShipMenuUI::ConfirmSails() const {
  Get<ShipRouteMove>()->ApplySailSpeedBonus(Get<PlayerInventory>()->GetSailSpeedMultiplier());
  ConfirmChange();
}

void ShipMenuUI::ConfirmChange() const {
  TargetShowEquipmentChangeCharge();
  MarkDirty(GetObject());
}

void ShipMenuUI::SetBadgeVisibility(bool isBattlePoints, bool isEarlyPirate) {
  if (!choosingBadge.TryBegin(pauseBetweenChanges)) return;
  auto& captain = *Get<ShipIdentity>();
  captain.SetBpMedalVisible(isBattlePoints);
  // At most one of the two shows, and battle points win: asked for both, the medal is shown and
  // the pirate badge hidden.
  captain.SetEarlyPirateBadgeVisible(isEarlyPirate && !isBattlePoints);
  MarkDirty(GetObject());
}

void ShipMenuUI::RequestUsernameChange(std::string newUsername) {
  // AnswerUsernameChange spells out the same 7 in its text, so the two must change together.
  static constexpr int daysBetweenChanges = 7;
  const auto refuse = [this](const char* why) { TargetUsernameChangeResponse(false, why, 0, ""); };
  if (!renaming.TryBegin(pauseBetweenChanges))
    return refuse("Please wait before changing username again.");
  if (!IsValidUsername(newUsername)) return refuse("Invalid username format.");
  World& world = GetWorld();
  const int playerId = ShipIdentity::PlayerIdOf(*this);
  if (playerId <= 0 || !HasItsStoredState(GetObject())) return refuse("Player not ready.");
  auto* database = world.FindFirst<DatabaseManager>();
  if (!database) return refuse("Database unavailable.");

  // The callback holds the world and the account id but not this component, which may be gone when
  // the database answers.
  database->ChangeUsernameAsync(playerId, newUsername, daysBetweenChanges,
                                [&world, playerId](const UsernameChangeResult& result) {
                                  // By then the player may sail another ship, or have left.
                                  world.ForEach<ShipMenuUI>([&](ShipMenuUI& captain) {
                                    if (ShipIdentity::PlayerIdOf(captain) == playerId)
                                      captain.AnswerUsernameChange(result);
                                  });
                                });
}

void ShipMenuUI::AnswerUsernameChange(const UsernameChangeResult& result) {
  // The ship takes the name only now, after the database has accepted it, and in the form that the
  // result gives.
  if (result.success) {
    auto& captain = *Get<ShipIdentity>();
    captain.SetPlayerInfo(result.newUsername, captain.playerId);
    TargetUsernameChangeResponse(true, "Username updated.", 0, result.newUsername);
  } else if (result.error == "exists") {
    TargetUsernameChangeResponse(false, "Username already exists.", 0, "");
  } else if (result.error == "cooldown") {
    // The only refusal that carries a time: when the next change is allowed.
    TargetUsernameChangeResponse(false, "You can change username once every 7 days.",
                                 result.nextAllowedUnix, "");
  } else {
    TargetUsernameChangeResponse(false, "Username change failed.", 0, "");
  }
}
