#pragma once
#include "net/net_component.h"

// A creature of the sea.
class AnimalEntity : public NetComponent {};
