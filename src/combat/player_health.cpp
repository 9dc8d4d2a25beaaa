#include "combat/player_health.h"

static const Registered<PlayerHealth> registered;
