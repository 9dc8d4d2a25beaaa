#pragma once
#include "client/hud/fill_bar.h"
#include "client/view/world_health_bar.h"
#include "engine/ui/text.h"

class NetIdentity;

// Shows who somebody is, a player, a computer ship or an animal, and how he fares: his picture, his
// name and his hit points.
class TargetFrame {
 public:
  void Bind(Object* newFrame);  // hides it
  explicit operator bool() const { return bool(frame); }

  // Somebody, or none. Without a colour the bar is green to red by his hit points.
  void Show(const NetIdentity* who, const Color* barColor = nullptr);

 private:
  void Introduce(const NetIdentity& who);

  Ref<Object> frame;
  Ref<Text> hitPoints;
  Ref<FillBar> bar;
  Ref<const NetIdentity> shown;
  WorldHealthBar::HitPoints written;
};
