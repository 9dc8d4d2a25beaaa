#pragma once
#include "net/net_component.h"

// A ship that the server sails.
class NpcShip : public NetComponent {};
