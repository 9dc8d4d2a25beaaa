#pragma once
#include <tuple>

#include "engine/component.h"
#include "persistence/item_list.h"

class PlayerInventory;

// The window that shows the pirates and what they carry.
class CrewMenu : public Component {
 public:
  void ToggleMenu();

  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Show(const PlayerInventory& crew) const;

  std::tuple<int, int, ItemList> shown{-1, 0, {}};  // pirates aboard and in all, what they carry
};
