#pragma once
#include <string>

#include "client/hud/screen_text.h"
#include "engine/component.h"

class MapZoneManager;

// Tells the player for two seconds on which map the own ship has arrived, as soon as the game can
// be seen.
class MapNotice : public Component {
 public:
  void Announce(const MapZoneManager& ship);

  void OnUpdate() override;
  void OnDestroy() override { label.Remove(); }

 private:
  std::string text;
  float secondsLeft = 0;
  ScreenText label{"MapNotifyText", 48, {0.5f, 1}, {}, {500, 50}, true};
};
