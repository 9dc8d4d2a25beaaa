#pragma once
#include <string>

#include "engine/component.h"

class Image;
class Text;

// Shows an item on a slot: its picture, how many the player has, and as a dark clock how long he
// has to wait for it.
class ItemFace : public Component {
 public:
  const std::string& ItemId() const { return itemId; }
  void Show(const std::string& nextItemId);  // empty: nothing

  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Refresh();

  std::string itemId;
  int shownCount = -1;
  Ref<Image> picture, clock, endless;
  Ref<Text> count;
};
