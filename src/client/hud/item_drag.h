#pragma once
#include <string>

#include "engine/component.h"
#include "engine/ui/pointer.h"

// Lets the player drag the item that is shown here, such as to a slot of the hotbar.
class ItemDrag : public Component, public DragReceiver {
 public:
  const std::string& DraggedItem() const { return itemId; }  // empty: none

  void OnBeginDrag(const PointerEvent& event) override;
  void OnDrag(const PointerEvent& event) override;
  void OnEndDrag(const PointerEvent&) override { End(); }
  void OnDisable() override { End(); }

 protected:
  virtual std::string ItemHere() const;
  virtual void End();

 private:
  std::string itemId;
  Ref<Object> picture;  // under the pointer
};
