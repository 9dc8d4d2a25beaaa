#pragma once
#include "client/view/ship_wake.h"

// The foam behind a computer ship under way.
class NpcShipWakeTrail : public ShipWake {};
