#pragma once
#include <string>

#include "net/synced.h"

// On which map a player's ship is.
class MapZoneManager : public NetComponent {
 public:
  Synced<std::string> currentMapId{this, "1-1"};
  std::string deathZoneId = "Revor";
};
