#pragma once
#include "engine/component.h"
#include "engine/cooldown.h"

class Image;

// The boarding button of the combat bar and its key. It is grey while there is no ship to board.
class BoardingButton : public Component {
 public:
  void OnStart() override;
  void OnUpdate() override;

 private:
  Ref<Image> button;
  Cooldown look;
};
