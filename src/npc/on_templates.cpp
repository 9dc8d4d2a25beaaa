// These stand on the ships' templates already. Whoever builds one registers it in its own file.
#include "combat/entity_fade_effect.h"
#include "guilds/guild_island_tower.h"
#include "npc/npc_health_bar.h"
#include "npc/npc_name_display.h"

static const Registered<EntityFadeEffect> fade;
static const Registered<GuildIslandTower> tower;
static const Registered<NpcHealthBar> bar;
static const Registered<NpcNameDisplay> name;
