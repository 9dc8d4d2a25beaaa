#pragma once
#include <array>
#include <string>

#include "engine/component.h"

class HotbarSlot;

// Nine slots for ammunition, harpoons, rockets and whatever else a player wants at hand. Keys and
// clicks use them. What lies there is kept on this computer; a bar without anything to fire gets
// the chosen ammunition and harpoon once.
class AmmoHotbar : public Component {
 public:
  void SelectSlot(int slot);                                   // uses what lies there
  void AssignAmmoToSlot(int slot, const std::string& itemId);  // which leaves any other slot
  void SwapSlots(int a, int b);
  void ClearSlot(int slot);

  void OnStart() override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  void Fill();
  void Show();

  std::array<Ref<HotbarSlot>, 9> slots;
  std::array<std::string, 9> items;
  std::string marked;  // the ammunition or harpoon that the player took last from the bar
  bool isFilled = false;
};
