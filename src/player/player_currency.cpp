#include "player/player_currency.h"

static const Registered<PlayerCurrency> registered;
