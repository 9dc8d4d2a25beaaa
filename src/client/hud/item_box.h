#pragma once
#include <string>
#include <vector>

#include "engine/component.h"

class CanvasGroup;
class ItemFace;

// A box of the combat bar. It opens the list of its items. A box for a weapon has a face that shows
// what the weapon uses, and is there while the player has anything for it.
class ItemBox : public Component {
 public:
  std::string title;  // of the list
  std::vector<std::string> items;

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  Ref<ItemFace> face;
  Ref<CanvasGroup> group;
};
