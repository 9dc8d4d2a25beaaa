#pragma once
#include "engine/component.h"

class Image;

// The fire and stop buttons of the combat bar, for cannons and harpoons. What can't be used is
// grey. While the weapons reload, or equipment is being changed, a dark clock over the fire button
// shows how long that takes.
class CannonButtons : public Component {
 public:
  void ShowEquipmentChange(float seconds);

  void OnStart() override;
  void OnUpdate() override;
  void OnDestroy() override;

 private:
  Ref<Image> fire, stop, clock;
  double changeEnd = 0;
  float changeTime = 1;
};
