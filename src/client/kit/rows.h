#pragma once
#include <algorithm>
#include <functional>
#include <span>
#include <vector>

#include "client/kit/row_list.h"

// A list that shows items, one row each. What did not change costs a comparison. A row stays with
// its item, which is known by its key, wherever that moves, and the list keeps its place.
//   wares.Setup(shop("Content"), "Card", &Ware::id, [this](const Element& card, const Ware& ware) {
//     card("Name").Say(ware.name);
//     card("BuyBtn").Click(*this, [this, id = ware.id] { Buy(id); });
//   });
//   wares.Show(all);
template <class Item>
class Rows {
 public:
  using Fill = std::function<void(const Element& row, const Item& item)>;

  void Setup(const Element& newList, const char* rowName, auto key, Fill fillRow) {
    list = RowList::Begin(newList, rowName);
    isSame = [key](const Item& a, const Item& b) {
      return std::invoke(key, a) == std::invoke(key, b);
    };
    fill = std::move(fillRow);
    items.clear();
    rows.clear();
    isShown = false;
  }

  void Show(std::span<const Item> next) {
    if (!list || (isShown && std::ranges::equal(next, items))) return;
    isShown = true;
    list->Hold();
    std::vector<Object*> kept(next.size());
    std::vector<bool> isFilled(next.size());
    for (size_t i = 0; i < next.size(); ++i) {
      for (size_t old = 0; old < items.size() && !kept[i]; ++old) {
        if (!rows[old] || !isSame(items[old], next[i])) continue;
        kept[i] = std::exchange(rows[old], nullptr);
        isFilled[i] = items[old] == next[i];
      }
    }
    for (Object* row : rows)
      if (row) row->SetActive(false);
    for (size_t i = 0; i < next.size(); ++i) {
      if (!kept[i]) kept[i] = list->Spare();
      if (!kept[i]) continue;  // the list is full
      list->Put(*kept[i], i);
      if (!isFilled[i]) fill(*kept[i], next[i]);
    }
    items.assign(next.begin(), next.end());
    rows = std::move(kept);
    list->Release(items.empty());
  }

 private:
  Ref<RowList> list;
  std::function<bool(const Item&, const Item&)> isSame;
  Fill fill;
  std::vector<Item> items;
  std::vector<Object*> rows;  // of each item, or none
  bool isShown = false;
};
