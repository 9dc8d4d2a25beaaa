#pragma once
#include "engine/cooldown.h"
#include "net/net_component.h"

// Asks the server for the flotsam on which the own ship rests. A click on some has sent the ship
// there.
class GlitterClickHandler : public NetComponent {
 public:
  void OnStart() override;
  void OnUpdate() override;

 private:
  Cooldown lookout, request;
};
