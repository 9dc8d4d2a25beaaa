/*
 * Moves the islands, their owners and their tower places between the database and plain rows, and
 * looks up a guild's tag or name. Loading fetches the owner's tag along with each island; saving
 * leaves it out, as it belongs to the guilds table. The full save opens a transaction and calls
 * the tower save within it, while the tower save by itself opens none. Errors aren't caught here,
 * so a caller that wants another try has to make it.
 */
#include "guilds/guild_island_store.h"

#include "persistence/table_rows.h"

StoredGuildIslands LoadAllGuildIslands(DatabaseConnection& db) {
  StoredGuildIslands stored;
  // The left join keeps islands whose owner has no row in guilds; their tag falls back to an empty
  // string.
  for (const auto& row :
       db.Select("SELECT island_id, owner_guild_id, captured_at_unix, tag FROM guild_islands "
                 "LEFT JOIN guilds ON guilds.id = owner_guild_id"))
    stored.islands.push_back({row.Get<std::string>("island_id"), row.Get<int>("owner_guild_id"),
                              row.Get<std::string>("tag", ""),
                              row.Get<int64_t>("captured_at_unix")});
  // Columns are read by name, but the values fill StoredTower by position, so this list has to
  // follow the order of its fields.
  for (const auto& row : db.Select("SELECT * FROM guild_island_towers"))
    stored.towers.push_back(
        {row.Get<std::string>("island_id"),
         row.Get<uint8_t>("slot"),
         {row.Get<uint8_t>("level"), row.Get<int>("hp"), row.Get<int>("max_hp"),
          row.Get<int64_t>("last_damage_unix"), row.Get<bool>("is_repairing"),
          row.Get<int64_t>("repair_started_unix"), row.Get<bool>("is_upgrading"),
          row.Get<uint8_t>("upgrade_target_level"), row.Get<int64_t>("upgrade_finish_unix")}});
  return stored;
}

void SaveGuildIslands(DatabaseConnection& db, const StoredGuildIslands& stored) {
  std::vector<DatabaseParameters> islands;
  for (const auto& island : stored.islands)
    islands.push_back({{"island_id", island.islandId},
                       {"owner_guild_id", island.ownerGuildId},
                       {"captured_at_unix", island.capturedAtUnix}});
  // Begun after the island rows are built. If either upsert throws, Commit isn't reached, so
  // owners and towers can't part.
  DatabaseTransaction transaction(db, Isolation::ReadCommitted);
  Upsert(db, "guild_islands", islands);
  SaveGuildIslandTowerStates(db, stored.towers);
  transaction.Commit();
}

void SaveGuildIslandTowerStates(DatabaseConnection& db,
                                const std::vector<GuildIslandTowerStateRow>& towers) {
  std::vector<DatabaseParameters> rows;
  for (const auto& [islandId, slot, tower] : towers)
    rows.push_back({{"island_id", islandId},
                    {"slot", slot},
                    {"level", tower.level},
                    {"hp", tower.hp},
                    {"max_hp", tower.maxHp},
                    {"last_damage_unix", tower.lastDamageUnix},
                    {"is_repairing", tower.isRepairing},
                    {"repair_started_unix", tower.repairStartedUnix},
                    {"is_upgrading", tower.isUpgrading},
                    {"upgrade_target_level", tower.upgradeTargetLevel},
                    {"upgrade_finish_unix", tower.upgradeFinishUnix}});
  Upsert(db, "guild_island_towers", rows);
}

std::string LoadGuildTagById(DatabaseConnection& db, int guildId) {
  return db.SelectValue<std::string>("SELECT tag FROM guilds WHERE id=@id", {{"id", guildId}})
      .value_or("");
}

std::string LoadGuildNameById(DatabaseConnection& db, int guildId) {
  return db.SelectValue<std::string>("SELECT name FROM guilds WHERE id=@id", {{"id", guildId}})
      .value_or("");
}
