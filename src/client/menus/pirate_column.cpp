/*
 * Presents the basic and the pearl pirates as an item list for the base column, and turns a chosen
 * card into an order to the ship's CrewMenuUI. For a single card an amount dialog comes between.
 * isStorage decides both which pirates are listed and which way they move.
 */
#include "client/menus/pirate_column.h"

#include <algorithm>

#include "client/kit/dialog.h"
#include "client/menus/crew_menu_ui.h"
#include "engine/text.h"
#include "market/item.h"
#include "player/player_inventory.h"

static const Registered<PirateColumn> registered;

const ItemList& PirateColumn::Items(const PlayerInventory& bag) {
  // The caller gets a reference to this member, so each call empties and refills what an earlier
  // caller still holds.
  pirates.clear();
  AddItems(pirates, "pirate_basic", isStorage ? bag.storagePirates : bag.equippedPirates);
  AddItems(pirates, "pirate_pearls",
           isStorage ? bag.storagePiratesLevel2 : bag.equippedPiratesLevel2);
  return pirates;
}

int PirateColumn::Room(const PlayerInventory&) const { return PlayerInventory::MaxEquippedPirates; }

void PirateColumn::Fill(const Element& card, const InventoryItemData& data) {
  ItemColumn::Fill(card, data);
  card("Icon").Picture(Sprites::Load(Item::Find(data.itemId)->iconSpritePath + "_portrait"));
  card("Qty").Say(Concat(data.quantity));
}

void PirateColumn::AskToMove(Object& ship, const std::string& itemId) {
  const auto& bag = *ship.Get<PlayerInventory>();
  int most = CountOf(Items(bag), itemId);
  // Going aboard is also limited by free places: 12 waiting with 5 places free gives 5. At zero or
  // below no dialog opens.
  if (isStorage) most = std::min(most, Room(bag) - bag.EquippedPirateCount());
  if (most <= 0) return;
  // The crew menu takes other ids than the item list, so they are translated here.
  const std::string pirateId = itemId == "pirate_pearls" ? "pirate_l2" : "pirate_l1";
  Dialog::Shared().AskAmount(*this, isStorage ? "EQUIP PIRATES" : "STORE PIRATES", most,
                             [this, pirateId, crew = Ref(*ship.Get<CrewMenuUI>())](int count) {
                               // The ship may be gone when the answer comes, hence the Ref and its
                               // test. If Move returns false, the dialog opens again.
                               if (crew && !crew->Move(pirateId, count, isStorage))
                                 Dialog::Shared().Open();
                             });
}

void PirateColumn::MoveAll(Object& ship) { ship.Get<CrewMenuUI>()->MoveAll(isStorage); }
