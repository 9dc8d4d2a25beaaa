#include "player/player_inventory.h"

static const Registered<PlayerInventory> registered;
