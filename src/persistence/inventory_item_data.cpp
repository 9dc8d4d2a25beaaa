/*
 * Writes and reads an item entry as its id followed by its quantity, an order both functions must
 * share.
 */
#include "persistence/inventory_item_data.h"

#include "net/wire.h"

void WriteValue(Writer& out, const InventoryItemData& item) {
  out.Write(item.itemId);
  out.Write(item.quantity);
}

void ReadValue(Reader& in, InventoryItemData& item) {
  in.Read(item.itemId);
  in.Read(item.quantity);
}
