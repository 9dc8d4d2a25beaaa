#include "guilds/guild_island_tower.h"

// Stands on the towers' template already. Whoever builds it registers it in its own file.
static const Registered<GuildIslandTower> tower;
