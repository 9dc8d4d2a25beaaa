#pragma once
#include "engine/component.h"

// Shows what helps or hampers the own ship at the moment, and for how long.
class ActiveBuffUI : public Component {};
