#include "persistence/player_load.h"

#include "persistence/accounts.h"
#include "persistence/table_rows.h"

static void ReadPlayerData(const DatabaseRow& row, PlayerLoadResult& player) {
  for (auto [column, value] : {std::pair("gold", &player.gold), std::pair("pearls", &player.pearls),
                               std::pair("exp", &player.exp), std::pair("hp", &player.hp)})
    *value = row.Get<int32_t>(column);

  const auto read = [&](const char* column, auto& value) { value = row.Get(column, value); };
  read("map_id", player.mapId);
  read("pos_x", player.posX);
  read("pos_y", player.posY);
  read("selected_ammo", player.selectedAmmo);
  read("selected_harpoon", player.selectedHarpoon);
  read("equipped_elite", player.equippedElite);
  read("elite_points", player.elitePoints);
  read("worn_elite", player.wornElite);
  read("pirate_count", player.pirateCount);
  read("pirate_storage", player.pirateStorage);
  read("pirate_level2_count", player.pirateLevel2Count);
  read("pirate_level2_storage", player.pirateLevel2Storage);
  read("player_level", player.playerLevel);
  read("seer_vision_remaining", player.seerVisionRemaining);
  read("gunpowder_active", player.gunpowderActive);
  read("armor_active", player.armorActive);
  read("bp_medal_visible", player.bpMedalVisible);
  read("early_pirate_badge_visible", player.earlyPirateBadgeVisible);
  read("premium_until", player.premiumUntilUnix);
  read("premium_trial_granted", player.premiumTrialGranted);
}

static std::vector<DatabaseRow> SelectIfTableExists(DatabaseConnection& db,
                                                    std::string_view columns, std::string_view from,
                                                    int playerId) {
  try {
    return SelectExisting(db, columns, from, {{"id", playerId}});
  } catch (const DatabaseError& error) {
    if (error.number != DatabaseError::UnknownTable) throw;
    return {};
  }
}

PlayerLoadResult ReadPlayer(DatabaseConnection& db, int playerId) {
  PlayerLoadResult player;
  player.playerId = playerId;
  const bool isEarlyPlayer = playerId >= 1 && playerId <= 100;
  player.earlyPirateBadgeVisible = isEarlyPlayer;
  player.bpMedalVisible = !isEarlyPlayer;

  const auto rows = SelectExisting(
      db,
      "gold, pearls, exp, hp, map_id, pos_x, pos_y, selected_ammo, selected_harpoon, "
      "equipped_elite, elite_points, worn_elite, pirate_count, pirate_storage, "
      "pirate_level2_count, pirate_level2_storage, player_level, seer_vision_remaining, "
      "gunpowder_active, armor_active, bp_medal_visible, early_pirate_badge_visible, "
      "premium_until, premium_trial_granted",
      "FROM player_data WHERE player_id=@id", {{"id", playerId}});
  if (rows.empty())
    CreateStartingPlayerDataIfMissing(db, playerId);
  else
    ReadPlayerData(rows[0], player);
  if (!isEarlyPlayer || player.bpMedalVisible) player.earlyPirateBadgeVisible = false;

  for (const auto& row :
       db.Select("SELECT slot, item_id, quantity FROM player_inventory WHERE player_id=@id",
                 {{"id", playerId}}))
    for (const auto& slot : inventorySlots)
      if (row.Get<std::string>("slot") == slot.name)
        (player.*slot.items).push_back({row.Get<std::string>("item_id"), row.Get<int>("quantity")});

  for (const auto& row :
       SelectIfTableExists(db, "elite_level", "FROM player_elites WHERE player_id=@id", playerId))
    player.ownedElites.push_back(row.Get<int>("elite_level"));

  for (const auto& row : SelectIfTableExists(
           db, "quest_id, state, kills, kills2, collects, damage, daily_next_reset_utc",
           "FROM quest_progress WHERE player_id=@id", playerId))
    player.questData.push_back({row.Get<std::string>("quest_id"), row.Get("state", 0),
                                row.Get("kills", 0), row.Get("kills2", 0), row.Get("collects", 0),
                                row.Get("damage", 0), row.Get<int64_t>("daily_next_reset_utc", 0)});

  for (const auto& row : SelectIfTableExists(
           db, "previous_map_id, previous_pos_x, previous_pos_y",
           "FROM player_tropical_state WHERE player_id=@id AND is_inside", playerId))
    player.beforeEvent = {row.Get<std::string>("previous_map_id", "1-1"),
                          {row.Get("previous_pos_x", 0.f), row.Get("previous_pos_y", 0.f)}};
  return player;
}
