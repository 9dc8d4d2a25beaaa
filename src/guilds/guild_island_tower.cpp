/*
 * Keeps who owns a tower and how much harm each guild has done it. Ownership changes and hits take
 * effect only on the server. A hit first raises the guild's sum, then the island system, if there
 * is one, is told and gets the tower itself, so it can read sums that include that hit.
 */
#include "guilds/guild_island_tower.h"

#include <algorithm>

#include "engine/text.h"
#include "guilds/guild_island_system.h"
#include "guilds/guild_system.h"
#include "npc/npc_ship.h"

static const Registered<GuildIslandTower> registered;

static void Add(GuildIslandTower::GuildDamage& byGuild, int guildId, int64_t damage) {
  // A known guild's sum grows in place: hits of 50 and 30 by guild 7 leave one entry of 80.
  const auto known =
      std::ranges::find(byGuild, guildId, &GuildIslandTower::GuildDamage::value_type::first);
  if (known == byGuild.end())
    byGuild.emplace_back(guildId, damage);
  else
    known->second += damage;
}

void GuildIslandTower::ServerSetOwnership(int guildId, const std::string& tag, uint8_t newSlot) {
  if (!ServerOnly()) return;
  ownerGuildId = guildId;
  ownerTag = tag;
  slot = newSlot;
  const std::string mark = tag.empty() ? "" : Concat("<color=#FFD700>[", tag, "]</color> ");
  // Slots count from 0 but names from 1, so slot 0 becomes "Tower 1".
  Get<NpcShip>()->npcName = Concat(mark, "Tower ", newSlot + 1);
}

bool GuildIslandTower::IsFriendlyPlayer(int playerId) const {
  return ServerOnly() && playerId > 0 && ownerGuildId > 0 &&
         GuildSystem::GetGuildId(playerId) == ownerGuildId;
}

void GuildIslandTower::OnTowerDamaged(int playerId, int damage) {
  if (!ServerOnly() || damage < 1) return;
  Add(guildDamage, std::max(GuildSystem::GetGuildId(playerId), 0), damage);
  if (auto* islands = GuildIslandSystem::Instance())
    islands->OnTowerDamagedServer(islandId, slot, *this);
}

void GuildIslandTower::OnTowerKilledServer() {
  if (!ServerOnly()) return;
  if (auto* islands = GuildIslandSystem::Instance())
    islands->OnTowerKilledServer(islandId, slot, *this);
}

void GuildIslandTower::GetAllDamage(GuildDamage& byGuild) const {
  for (const auto& [guildId, damage] : guildDamage) Add(byGuild, guildId, damage);
}
