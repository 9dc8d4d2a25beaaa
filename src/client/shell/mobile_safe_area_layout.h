#pragma once
#include "engine/component.h"

// Keeps the HUD clear of notches and rounded corners.
class MobileSafeAreaLayout : public Component {};
