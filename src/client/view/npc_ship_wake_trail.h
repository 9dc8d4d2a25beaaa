#pragma once
#include "engine/component.h"

// The foam behind a computer ship under way.
class NpcShipWakeTrail : public Component {};
