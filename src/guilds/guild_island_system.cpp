#include "guilds/guild_island_system.h"

static const Registered<GuildIslandSystem> registered;
