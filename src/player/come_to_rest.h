#pragma once
#include "engine/routine.h"

class ShipRouteMove;

// Brings a ship that sails to a stop, for what is only done at rest. It may first sail on to a cell
// nearby.
Routine ComeToRest(ShipRouteMove& ship);
