#pragma once
#include "engine/component.h"

class ElmoLightningEffect;

// Elmo's Fire slows the ship that it burns on until some seconds after the last hit.
class ElmoSlowDebuff : public Component {
 public:
  static constexpr float speedFactor = 0.7f;
  static constexpr float slowTime = 5;

  void ApplySlow(float seconds = slowTime);  // on the server, by each hit anew
  void StartClientEffect(float seconds);     // the lightning

  // On a client that has just heard when the fire on a ship ends, on the server's clock. There is
  // lightning as soon as no fireball is on its way there any more.
  static void OnEndTimeChanged(Object& ship, double end);

  bool IsSlowActive() const { return GetSlowTimeRemaining() > 0; }
  float GetSlowTimeRemaining() const;

  void OnDestroy() override;

 private:
  void ChangeSpeed(bool isSlow);

  double end = 0;
  RoutineHandle ending;  // on the server
  float fullSpeed = 1;   // of a computer ship
  Ref<ElmoLightningEffect> lightning;
};
