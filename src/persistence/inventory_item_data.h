#pragma once
#include <cstdint>
#include <string>

class Reader;
class Writer;

// One entry of a player's item lists, on the wire and in the database.
struct InventoryItemData {
  std::string itemId;
  int32_t quantity = 0;

  bool operator==(const InventoryItemData&) const = default;
};
void WriteValue(Writer& out, const InventoryItemData& item);
void ReadValue(Reader& in, InventoryItemData& item);
