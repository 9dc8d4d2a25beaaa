#pragma once
#include <string>
#include <vector>

#include "client/kit/rows.h"
#include "engine/vector.h"

class ItemBox;
struct ItemUse;

// The list that opens over a box of the combat bar, one for all boxes. A click on a row uses its
// item, and a row can be dragged to the hotbar.
class ItemPopup : public Component {
 public:
  void Toggle(ItemBox& nextBox);

  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Row {
    std::string itemId, state;
    Color color;
    bool isOn = false, isOwned = false;
    bool operator==(const Row&) const = default;
  };
  static Row RowOf(const std::string& itemId, const ItemUse& use);
  void Fill(const Element& element, const Row& row);
  void Place();

  Ref<ItemBox> box;
  std::vector<Row> items;
  Rows<Row> rows;
};
