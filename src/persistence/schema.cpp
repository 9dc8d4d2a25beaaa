/*
 * Compares the tables described here with what information_schema reports and issues only the
 * statements that are needed. EnsureTables first creates tables or adds columns, then corrects one
 * column type, and last adds keys and indexes, which may refer to columns added just before. Each
 * change runs through TryStep, so that one failure is logged and the others still run. Only tables
 * and columns decide the result; a missing index or key does not make it false.
 */
#include "persistence/schema.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "engine/log.h"
#include "persistence/database.h"

namespace {

// `definition` is all that follows the name in SQL. It serves both CREATE TABLE and ADD COLUMN, so
// it must suit a table that already has rows: these get its default.
struct Column {
  const char *name, *definition;
};
// Existing tables are compared by column name only. A changed definition or a new entry in `keys`
// therefore reaches new tables alone; for older ones it needs a step of its own in EnsureTables.
struct Table {
  const char* name;
  std::vector<Column> columns;
  // Follows the comma after the last column, so it must not be empty.
  const char* keys;
};
// An index that older tables get as well. `columns` goes between the parentheses as it stands.
struct Index {
  const char *table, *name, *columns;
};

// Also serves for small numbers such as upgrade_target_level. A signed TINYINT ends at 127.
constexpr char flag[] = "TINYINT NOT NULL DEFAULT 0";
// A signed INT ends at 2,147,483,647, which leaves room above the 50,000,000 gold of a new player.
constexpr char number[] = "INT NOT NULL DEFAULT 0";
// For sums that outgrow an INT and for times in Unix seconds.
constexpr char bigNumber[] = "BIGINT NOT NULL DEFAULT 0";
// Holds about seven digits: enough for positions and chances, too few for Unix seconds.
constexpr char realNumber[] = "FLOAT NOT NULL DEFAULT 0";
constexpr char id[] = "INT NOT NULL";
// MySQL demands a key on an AUTO_INCREMENT column. The PRIMARY KEY (id) in the same CREATE TABLE
// provides it.
constexpr char newId[] = "INT NOT NULL AUTO_INCREMENT";
// In utf8mb4 a character takes up to four bytes, so 64 of them can take 256 bytes of an index,
// whose size InnoDB limits.
constexpr char key[] = "VARCHAR(64) NOT NULL";
// Empty instead of NULL, since a column of a primary key, like reward_key in voucher_rewards,
// cannot be NULL.
constexpr char keyOrEmpty[] = "VARCHAR(64) NOT NULL DEFAULT ''";
constexpr char code[] = "VARCHAR(32) NOT NULL";
// The same map as in a new PlayerState. The defaults of player_data for gold, pearls, hp and level
// repeat its values too, so change them together.
constexpr char mapId[] = "VARCHAR(16) NOT NULL DEFAULT '1-1'";
// The database fills in the time when an insert leaves the column out.
constexpr char now[] = "TIMESTAMP NOT NULL DEFAULT CURRENT_TIMESTAMP";

// Columns that came later stand at the end, where older tables get them too.
const Table tables[] = {
    {"accounts",
     {{"id", newId},
      {"username", code},
      {"password", "VARCHAR(128) NOT NULL"},
      {"salt", "VARCHAR(64) DEFAULT NULL"},
      {"password_argon2", "VARCHAR(255) DEFAULT NULL"},
      {"email", "VARCHAR(255) DEFAULT NULL"},
      {"created_at", now},
      {"username_changed_at", "DATETIME DEFAULT NULL"}},
     "PRIMARY KEY (id), UNIQUE KEY username (username)"},
    {"player_data",
     {{"player_id", id},
      {"gold", "INT NOT NULL DEFAULT 50000000"},
      {"pearls", "INT NOT NULL DEFAULT 50000000"},
      {"exp", number},
      {"hp", "INT NOT NULL DEFAULT 15000"},
      {"map_id", mapId},
      {"pos_x", realNumber},
      {"pos_y", realNumber},
      {"selected_ammo", keyOrEmpty},
      {"equipped_elite", number},
      {"elite_points", number},
      {"worn_elite", number},
      {"pirate_count", number},
      {"pirate_storage", number},
      {"pirate_level2_count", number},
      {"pirate_level2_storage", number},
      {"selected_harpoon", keyOrEmpty},
      {"player_level", "INT NOT NULL DEFAULT 1"},
      {"battle_points", bigNumber},
      {"seer_vision_remaining", "DOUBLE NOT NULL DEFAULT 0"},
      {"gunpowder_active", flag},
      {"armor_active", flag},
      {"bp_medal_visible", "TINYINT NOT NULL DEFAULT 1"},
      {"early_pirate_badge_visible", flag},
      {"premium_until", bigNumber},
      {"premium_trial_granted", flag},
      {"pirate_damage_total", bigNumber},
      {"npc_kills", number},
      {"player_kills", number},
      {"monster_kills", number},
      {"boarding_count", number},
      {"pvp_damage_total", bigNumber},
      {"last_deal", bigNumber}},
     "PRIMARY KEY (player_id)"},
    {"player_inventory",
     {{"player_id", id},
      {"item_id", key},
      {"slot", "VARCHAR(16) NOT NULL DEFAULT 'active'"},
      {"quantity", number}},
     "PRIMARY KEY (player_id, item_id, slot)"},
    {"cannon_defs",
     {{"item_id", key},
      {"display_name", "VARCHAR(128) NOT NULL"},
      {"gold_cost", number},
      {"pearls_cost", number},
      {"damage", "INT NOT NULL DEFAULT 1"},
      {"attack_range", "FLOAT NOT NULL DEFAULT 5.0"},
      {"crit_chance", realNumber},
      {"reload_time", "FLOAT NOT NULL DEFAULT 3.0"},
      {"hit_probability", "FLOAT NOT NULL DEFAULT 100.0"}},
     "PRIMARY KEY (item_id)"},
    {"player_elites",
     {{"player_id", id}, {"elite_level", id}},
     "PRIMARY KEY (player_id, elite_level)"},
    {"player_tropical_state",
     {{"player_id", id},
      {"is_inside", flag},
      {"previous_map_id", mapId},
      {"previous_pos_x", realNumber},
      {"previous_pos_y", realNumber}},
     "PRIMARY KEY (player_id)"},
    {"quest_progress",
     {{"player_id", id},
      {"quest_id", key},
      {"state", number},
      {"kills", number},
      {"kills2", number},
      {"collects", number},
      {"damage", number},
      {"daily_next_reset_utc", bigNumber}},
     "PRIMARY KEY (player_id, quest_id)"},
    {"player_best_rank",
     {{"player_id", id}, {"best_rank", "INT NOT NULL"}, {"achieved_at", "DATETIME NOT NULL"}},
     "PRIMARY KEY (player_id), INDEX idx_best_rank (best_rank)"},
    {"guilds",
     {{"id", newId},
      {"name", "VARCHAR(10) NOT NULL"},
      {"tag", "VARCHAR(3) NOT NULL"},
      {"description", "VARCHAR(200) NOT NULL DEFAULT ''"},
      {"leader_id", id},
      {"created_at", now},
      {"treasury", bigNumber},
      {"treasury_pearls", bigNumber}},
     "PRIMARY KEY (id), UNIQUE KEY name (name), UNIQUE KEY tag (tag)"},
    {"guild_members",
     {{"guild_id", id}, {"player_id", id}, {"role", number}},
     "PRIMARY KEY (guild_id, player_id), INDEX idx_player (player_id)"},
    {"guild_applications",
     {{"guild_id", id}, {"player_id", id}, {"applied_at", now}},
     "PRIMARY KEY (guild_id, player_id), UNIQUE KEY uq_guild_applications_player (player_id)"},
    {"guild_join_cooldowns",
     {{"player_id", id},
      {"until_unix", bigNumber},
      {"reason", "VARCHAR(16) NOT NULL DEFAULT ''"},
      {"updated_at", "TIMESTAMP NOT NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP"}},
     "PRIMARY KEY (player_id), INDEX idx_guild_join_cooldowns_until (until_unix)"},
    {"guild_islands",
     {{"island_id", "VARCHAR(8) NOT NULL"},
      {"owner_guild_id", number},
      {"captured_at_unix", bigNumber}},
     "PRIMARY KEY (island_id), INDEX idx_owner (owner_guild_id)"},
    {"guild_island_towers",
     {{"island_id", "VARCHAR(8) NOT NULL"},
      {"slot", "TINYINT NOT NULL"},
      {"level", "TINYINT NOT NULL DEFAULT 1"},
      {"hp", "INT NOT NULL DEFAULT 100000"},
      {"max_hp", "INT NOT NULL DEFAULT 100000"},
      {"last_damage_unix", bigNumber},
      {"is_repairing", flag},
      {"repair_started_unix", bigNumber},
      {"is_upgrading", flag},
      {"upgrade_target_level", flag},
      {"upgrade_finish_unix", bigNumber}},
     "PRIMARY KEY (island_id, slot), INDEX idx_tower_repair (is_repairing), "
     "INDEX idx_tower_upgrade (is_upgrading)"},
    {"bid_market_state",
     {{"id", "TINYINT NOT NULL"}, {"round_end_unix", bigNumber}},
     "PRIMARY KEY (id)"},
    {"bid_market_items",
     {{"item_id", key},
      {"reward_type", "VARCHAR(16) NOT NULL"},
      {"reward_key", key},
      {"reward_quantity", "INT NOT NULL DEFAULT 1"},
      {"highest_bid", number},
      {"highest_player_id", number},
      {"highest_player_name", "VARCHAR(32) NOT NULL DEFAULT ''"}},
     "PRIMARY KEY (item_id)"},
    {"voucher_codes",
     {{"code", code},
      {"title", "VARCHAR(128) NOT NULL DEFAULT ''"},
      {"starts_at_unix", bigNumber},
      {"expires_at_unix", bigNumber},
      {"max_claims", number},
      {"enabled", "TINYINT NOT NULL DEFAULT 1"},
      {"created_at", now}},
     "PRIMARY KEY (code)"},
    {"voucher_rewards",
     {{"code", code},
      {"reward_type", "VARCHAR(16) NOT NULL"},
      {"reward_key", keyOrEmpty},
      {"reward_quantity", "INT NOT NULL DEFAULT 1"}},
     "PRIMARY KEY (code, reward_type, reward_key), INDEX idx_voucher_rewards_code (code)"},
    {"voucher_claims",
     {{"code", code}, {"player_id", id}, {"claimed_at_unix", "BIGINT NOT NULL"}},
     "PRIMARY KEY (code, player_id), INDEX idx_voucher_claims_player (player_id)"},
};

// Kept apart from Table::keys because those are used only when a table is created. New tables get
// these indexes too, in the same pass as older ones.
const Index indexes[] = {
    {"accounts", "idx_accounts_created_at", "created_at"},
    {"player_data", "idx_pd_exp", "exp"},
    {"player_data", "idx_pd_npc_kills", "npc_kills"},
    {"player_data", "idx_pd_player_kills", "player_kills"},
    {"player_data", "idx_pd_monster_kills", "monster_kills"},
    {"player_data", "idx_pd_boarding_count", "boarding_count"},
    {"player_data", "idx_pd_pvp_damage_total", "pvp_damage_total"},
    {"player_data", "idx_pd_battle_points", "battle_points"},
};

using Names = std::set<std::pair<std::string, std::string>>;  // table and column or index

// The query must name its two result columns t and n. The set distinguishes upper and lower case,
// so the names in `tables` and `indexes` must be spelled as the database reports them.
Names NamesIn(DatabaseConnection& db, const char* query) {
  Names names;
  for (const auto& row : db.Select(query))
    names.emplace(row.Get<std::string>("t"), row.Get<std::string>("n"));
  return names;
}

// Returns whether the change went through. Only a DatabaseError is caught here; any other
// exception leaves the step and ends EnsureTables with false.
bool TryStep(std::string_view step, auto&& change) {
  try {
    change();
    return true;
  } catch (const DatabaseError& error) {
    LogWarning(step, " skipped: ", error.what());
    return false;
  }
}

// For player_elites the text is "CREATE TABLE IF NOT EXISTS player_elites (`player_id` INT NOT
// NULL, `elite_level` INT NOT NULL, PRIMARY KEY (player_id, elite_level))" and then the engine and
// character set. The backquotes allow a column name that is also an SQL keyword.
void Create(DatabaseConnection& db, const Table& table) {
  std::string sql = Concat("CREATE TABLE IF NOT EXISTS ", table.name, " (");
  for (const auto& column : table.columns)
    sql += Concat("`", column.name, "` ", column.definition, ", ");
  db.Execute(sql + table.keys + ") ENGINE=InnoDB DEFAULT CHARSET=utf8mb4");
}

// Gives each column its own ALTER TABLE, so that one that fails does not keep the others out.
// `columns` is what the database held before any change.
bool AddMissingColumns(DatabaseConnection& db, const Table& table, const Names& columns) {
  bool isComplete = true;
  for (const auto& column : table.columns)
    if (!columns.contains({table.name, column.name}))
      isComplete &=
          TryStep(Concat("AddColumnIfNotExists(", table.name, ".", column.name, ")"), [&] {
            db.Execute(Concat("ALTER TABLE ", table.name, " ADD COLUMN `", column.name, "` ",
                              column.definition));
          });
  return isComplete;
}

// Of several applications of a player the newest stays.
void AllowOneGuildApplicationPerPlayer(DatabaseConnection& db) {
  // Must come before the unique key, which MySQL refuses while a player has two rows. Times can be
  // equal, so the higher guild id then decides: of applications to guilds 3 and 5 in the same
  // second, the one to guild 5 stays. Without that rule both would stay.
  db.Execute(
      "DELETE ga_old FROM guild_applications ga_old JOIN guild_applications ga_new "
      "ON ga_new.player_id = ga_old.player_id AND (ga_new.applied_at > ga_old.applied_at OR "
      "(ga_new.applied_at = ga_old.applied_at AND ga_new.guild_id > ga_old.guild_id))");
  // If this fails, the key is still missing, and the next call of EnsureTables repeats both
  // statements.
  db.Execute(
      "ALTER TABLE guild_applications ADD UNIQUE KEY uq_guild_applications_player (player_id)");
}

}  // namespace

bool EnsureTables(const std::string& connectionString) {
  try {
    bool isComplete = true;
    DatabaseConnection db(connectionString);
    // One query for all tables, read before any change. Tables made below are not in it and need
    // no column check, as Create gives them every column.
    const auto columns = NamesIn(db,
                                 "SELECT TABLE_NAME AS t, COLUMN_NAME AS n FROM "
                                 "information_schema.COLUMNS WHERE TABLE_SCHEMA=DATABASE()");
    for (const auto& table : tables) {
      // The empty string sorts before every column name, so this finds the table's first column if
      // it has one. If "guilds" is missing, the search ends at a later table or at the end, and
      // the name does not match.
      const auto first = columns.lower_bound({table.name, ""});
      if (first == columns.end() || first->first != table.name)
        isComplete &= TryStep(Concat("CreateTable(", table.name, ")"), [&] { Create(db, table); });
      else
        isComplete &= AddMissingColumns(db, table, columns);
    }

    // Runs after the loop, when player_data has the column if the steps above succeeded. A new
    // table has the type DOUBLE already and gives 0 here.
    if (db.SelectValue<int>("SELECT COUNT(*) FROM information_schema.COLUMNS WHERE "
                            "TABLE_SCHEMA=DATABASE() AND TABLE_NAME='player_data' AND "
                            "COLUMN_NAME='seer_vision_remaining' AND DATA_TYPE<>'double'") > 0)
      TryStep("The new type of seer_vision_remaining", [&] {
        // The column holds Unix seconds. A FLOAT has 24 significant bits, so a time near 1.7
        // billion would be rounded to steps of 128 s. The result of this step does not count
        // towards isComplete.
        db.Execute(
            "ALTER TABLE player_data MODIFY COLUMN seer_vision_remaining DOUBLE NOT NULL DEFAULT "
            "0");
      });

    // Read only now, so that the keys of tables created above are included and not added a second
    // time. STATISTICS has a row for each column of an index, hence DISTINCT.
    const auto keys = NamesIn(db,
                              "SELECT DISTINCT TABLE_NAME AS t, INDEX_NAME AS n FROM "
                              "information_schema.STATISTICS WHERE TABLE_SCHEMA=DATABASE()");
    // Tables created above have this key from their own definition; only older ones come here.
    if (!keys.contains({"guild_applications", "uq_guild_applications_player"}))
      TryStep("EnsureSingleGuildApplicationPerPlayer",
              [&] { AllowOneGuildApplicationPerPlayer(db); });
    for (const auto& index : indexes)
      if (!keys.contains({index.table, index.name}))
        TryStep(Concat("AddIndexIfNotExists(", index.table, ".", index.name, ")"), [&] {
          db.Execute(Concat("ALTER TABLE ", index.table, " ADD INDEX ", index.name, " (",
                            index.columns, ")"));
        });
    return isComplete;
  } catch (const std::exception& error) {
    // Reached when the connection or one of the queries outside TryStep fails. The remaining steps
    // are then not tried, so the schema counts as incomplete.
    LogError("EnsureTables failed: ", error.what());
    return false;
  }
}
