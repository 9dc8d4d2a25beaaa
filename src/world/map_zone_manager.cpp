#include "world/map_zone_manager.h"

static const Registered<MapZoneManager> registered;
