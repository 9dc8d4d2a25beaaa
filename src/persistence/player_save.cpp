/*
 * Turns a player's state into statements on player_data and the tables of items, elites and
 * quests. WritePlayer stores everything, WriteChanges only the lists that differ, and both always
 * write the main row. Each list is replaced as a whole by ReplaceRows. StoreEach sees to it that a
 * refused value costs only its own row or column, while other errors end the save. No transaction
 * is opened here, so the caller must hold one, or a failure could leave a list deleted.
 */
#include "persistence/player_save.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/log.h"
#include "persistence/table_rows.h"

// What the database refuses holds back nothing else.
static void StoreEach(DatabaseConnection& db, const char* table, int playerId,
                      const std::vector<DatabaseParameters>& rows) {
  // All rows are tried at once, and one by one only if a value is refused. Of ten rows with one
  // bad, the second round stores nine and logs the tenth.
  try {
    return Upsert(db, table, rows);
  } catch (const DatabaseError& error) {
    // Other errors concern the whole transaction and must reach the caller, who may repeat it.
    if (!error.IsAboutValue()) throw;
    if (rows.size() == 1)
      return LogError("The database refuses a value of player ", playerId, " in ", table, ": ",
                      error.what());
  }
  for (const auto& row : rows) StoreEach(db, table, playerId, {row});
}

static void ReplaceRows(DatabaseConnection& db, const char* table, int playerId,
                        const std::vector<DatabaseParameters>& rows) {
  // The upsert alone would leave rows of things that the player no longer has. An empty list
  // simply clears his rows.
  db.Execute(Concat("DELETE FROM ", table, " WHERE player_id=@id"), {{"id", playerId}});
  StoreEach(db, table, playerId, rows);
}

static void WritePlayerData(DatabaseConnection& db, const PlayerSavePayload& player,
                            const PlayerSums& grantedSince) {
  // The id must stay the first column, because the fallback at the end pairs it with each of the
  // others.
  DatabaseParameters columns{
      {"player_id", player.playerId},
      {"gold", AddSaturated(player.gold, grantedSince.gold)},
      {"pearls", AddSaturated(player.pearls, grantedSince.pearls)},
      {"exp", AddSaturated(player.exp, grantedSince.exp)},
      {"hp", player.hp},
      {"equipped_elite", player.equippedElite},
      {"elite_points", player.elitePoints},
      {"worn_elite", player.wornElite},
      {"pirate_count", player.pirateCount},
      {"pirate_storage", player.pirateStorage},
      {"pirate_level2_count", player.pirateLevel2Count},
      {"pirate_level2_storage", player.pirateLevel2Storage},
      {"player_level", player.playerLevel},
      {"seer_vision_remaining", player.seerVisionRemaining},
      {"gunpowder_active", player.gunpowderActive},
      {"armor_active", player.armorActive},
      {"bp_medal_visible", player.bpMedalVisible},
      {"early_pirate_badge_visible", player.earlyPirateBadgeVisible},
      {"premium_until", player.premiumUntilUnix},
      {"premium_trial_granted", player.premiumTrialGranted},
  };
  const auto add = [&](const char* name, const DatabaseValue& value) {
    const DatabaseParameter column{name, value};
    columns.push_back(column);
  };
  // Map and position belong together, so one coordinate that is not finite keeps all three as
  // stored.
  if (!player.mapId.empty() && std::isfinite(player.posX) && std::isfinite(player.posY)) {
    add("map_id", player.mapId);
    add("pos_x", player.posX);
    add("pos_y", player.posY);
  }
  if (!player.selectedAmmo.empty()) add("selected_ammo", player.selectedAmmo);
  if (!player.selectedHarpoon.empty()) add("selected_harpoon", player.selectedHarpoon);
  try {
    Upsert(db, "player_data", columns);
  } catch (const DatabaseError& error) {
    if (!error.IsAboutValue()) throw;
    // Each column is sent again alone with the id, starting after the id itself. The refused one
    // is logged by StoreEach and keeps its stored value, and the rest get through.
    for (size_t i = 1; i < columns.size(); ++i)
      StoreEach(db, "player_data", player.playerId, {{columns[0], columns[i]}});
  }
}

static void WriteInventory(DatabaseConnection& db, const PlayerSavePayload& player) {
  std::vector<DatabaseParameters> rows;
  for (const auto& slot : inventorySlots) {
    std::map<std::string_view, int32_t> quantities;  // a list may name an item more than once
    // Entries of zero or less are left out. An item listed with 3 and again with 4 becomes one row
    // of 7, but only within a slot; the same item in another slot has its own row.
    for (const auto& [itemId, quantity] : player.*slot.items)
      if (quantity > 0) quantities[itemId] = AddSaturated(quantities[itemId], quantity);
    for (const auto& [itemId, quantity] : quantities)
      rows.push_back({{"player_id", player.playerId},
                      {"item_id", itemId},
                      {"slot", slot.name},
                      {"quantity", quantity}});
  }
  ReplaceRows(db, "player_inventory", player.playerId, rows);
}

static void WriteQuests(DatabaseConnection& db, const PlayerSavePayload& player) {
  std::vector<DatabaseParameters> rows;
  for (const auto& quest : player.questData)
    rows.push_back({{"player_id", player.playerId},
                    {"quest_id", quest.questId},
                    {"state", quest.state},
                    {"kills", quest.kills},
                    {"kills2", quest.kills2},
                    {"collects", quest.collects},
                    {"damage", quest.damage},
                    {"daily_next_reset_utc", quest.dailyNextResetUtc}});
  ReplaceRows(db, "quest_progress", player.playerId, rows);
}

// The list must be complete, since levels missing from it are deleted.
void WriteElites(DatabaseConnection& db, int playerId, const std::vector<int32_t>& ownedElites) {
  std::vector<DatabaseParameters> rows;
  for (int32_t level : ownedElites)
    rows.push_back({{"player_id", playerId}, {"elite_level", level}});
  ReplaceRows(db, "player_elites", playerId, rows);
}

void WritePlayer(DatabaseConnection& db, const PlayerSavePayload& player,
                 const PlayerSums& grantedSince) {
  WritePlayerData(db, player, grantedSince);
  WriteInventory(db, player);
  WriteElites(db, player.playerId, player.ownedElites);
  WriteQuests(db, player);
}

void WriteChanges(DatabaseConnection& db, const PlayerSavePayload& player,
                  const PlayerState& before) {
  // No grants are added here: the sums in `player` are stored as they are.
  WritePlayerData(db, player, {});
  // One changed slot rewrites them all, because WriteInventory deletes the player's rows of every
  // slot. The lists compare in order, so a mere rearrangement counts as a change.
  if (std::any_of(std::begin(inventorySlots), std::end(inventorySlots),
                  [&](auto& slot) { return player.*slot.items != before.*slot.items; }))
    WriteInventory(db, player);
  if (player.ownedElites != before.ownedElites)
    WriteElites(db, player.playerId, player.ownedElites);
  if (player.questData != before.questData) WriteQuests(db, player);
}
