/*
 * The owner's side of the ship menu: it sends orders to the server and shows what comes back.
 * MoveAll and ShowBadge send at once, while OpenMovePopup first asks for an amount that
 * CountMovable has limited. The methods that send pass a cooldown first, so an order given too
 * soon never leaves the client. The others show the server's answers as a dialog, a charge on the
 * cannons or a text in the name form.
 */
#include <algorithm>

#include "client/kit/dialog.h"
#include "client/menus/ship_menu_ui.h"
#include "client/menus/username_form.h"
#include "client/shell/login_manager.h"
#include "combat/npc_click_attack.h"
#include "engine/clock.h"
#include "engine/text.h"
#include "engine/world.h"
#include "market/item.h"
#include "player/player_inventory.h"

void ShipMenuUI::MoveAll(bool fromStorage, bool isSail) {
  // Shared with the amount dialog below, so moving everything also holds back a single move for
  // 1.5 seconds.
  if (!changing.TryBegin(pauseBetweenChanges)) return;
  if (isSail)
    (fromStorage ? CmdEquipAllSails : CmdEjectAllSails)();
  else
    (fromStorage ? CmdEquipAllCannons : CmdEjectAllCannons)();
}

bool ShipMenuUI::ShowBadge(bool isBattlePoints, bool isEarlyPirate) {
  // Badges have a cooldown of their own, so a change of cannons doesn't delay them. The result
  // tells the caller whether anything was sent.
  if (!choosingBadge.TryBegin(pauseBetweenChanges)) return false;
  CmdSetBadgeVisibility(isBattlePoints, isEarlyPirate);
  return true;
}

int ShipMenuUI::CountMovable(const std::string& itemId, bool fromStorage, bool isSail) const {
  const auto& inventory = *Get<PlayerInventory>();
  // Storage has no limit here, so all that is mounted of this item may go back.
  if (!fromStorage)
    return CountOf((isSail ? inventory.equippedSails : inventory.activeItems).Items(), itemId);
  const int room = isSail ? PlayerInventory::MaxActiveSails - inventory.GetEquippedSailCount()
                          : inventory.GetMaxActiveCannons() - inventory.GetActiveCount();
  const auto& stored = isSail ? inventory.storageSails : inventory.storageItems;
  // With 20 in storage and 25 of 30 places taken, 5 can go aboard. A full ship gives 0, and then
  // no dialog opens.
  return std::min(CountOf(stored.Items(), itemId), room);
}

void ShipMenuUI::OpenMovePopup(std::string itemId, bool fromStorage, bool isSail) {
  const int most = CountMovable(itemId, fromStorage, isSail);
  if (most <= 0) return;
  // This refers to a command that is a member of the component, so the callback may keep the
  // reference after this method returns. The id is copied instead.
  const MoveCommand& move = isSail
                                ? (fromStorage ? CmdMoveSailToEquipped : CmdMoveSailToStorage)
                                : (fromStorage ? CmdMoveCannonsToActive : CmdMoveCannonsToStorage);
  Dialog::Shared().AskAmount(
      *this,
      Concat(Item::Find(itemId)->displayName, '\n',
             fromStorage ? "How many shall go aboard?" : "How many shall go into storage?"),
      most, [this, &move, itemId](int quantity) {
        // The pause is checked when the player answers, not when the dialog opens. If it is too
        // soon the dialog opens again, and nothing is sent. An answer of 0 sends nothing either,
        // but still starts the pause.
        if (!changing.TryBegin(pauseBetweenChanges)) return Dialog::Shared().Open();
        if (quantity > 0) move(itemId, quantity);
      });
}

void ShipMenuUI::ShowEquipmentChangeCharge() {
  if (auto* cannons = Get<NpcClickAttack>()) cannons->StartEquipmentChangeCharge();
}

void ShipMenuUI::ShowEquipmentCombatLock() {
  Dialog::Shared().Tell(*this, "You cant change cannons or sails while in combat.");
}

void ShipMenuUI::ShowMixedCannonTypesError() {
  Dialog::Shared().Tell(
      *this, "You can't have repair cannons and damage cannons active at the same time.");
}

void ShipMenuUI::OnUsernameChangeResponse(bool isChanged, std::string text, int64_t nextAllowedUnix,
                                          std::string username) {
  World& world = GetWorld();
  // The login manager must follow the new name only if the change went through; a refusal leaves
  // it alone.
  if (isChanged)
    if (auto* login = world.FindFirst<LoginManager>()) login->FollowRename(username);
  if (nextAllowedUnix > 0) {
    // The rest is cut to whole hours: 100000 seconds are 27 hours, shown as "1d 3h". A time
    // already past counts as 0.
    const int64_t hours = std::max<int64_t>(nextAllowedUnix - UtcSeconds(), 0) / 3600;
    text += Concat(" Next in ", AsWritten(Concat(hours / 24, "d ", hours % 24, "h")), ".");
  }
  // The waiting time must be in the text by now. If there is no form, the answer isn't shown.
  if (auto* form = world.FindFirst<UsernameForm>(true)) form->OnAnswer(isChanged, text);
}
