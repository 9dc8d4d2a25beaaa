#pragma once
#include "combat/flying_shot.h"
#include "combat/smoke_tail.h"

// A ball of fire in flight, with a tail of smoke that reaches back to the ship.
class BurningShot : public FlyingShot {
 public:
  void OnCreate() override;

 protected:
  struct Look {
    float size;
    SmokeTail::Look smoke;
  };
  void Launch(const Way& way, Vec3 from, Object& target, Object* ship, const Sprite& fire,
              const Look& look);

 private:
  Ref<SmokeTail> tail;
};
