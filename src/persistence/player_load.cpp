/*
 * Builds a player's state from his row in player_data and then from the tables of items, elites,
 * quests and the event map. ReadPlayer first sets starting values, and a column that yields
 * nothing leaves them in place. ForEachColumn serves both to name the columns in the query and to
 * read them back, so the two cannot drift apart.
 */
#include "persistence/player_load.h"

#include "engine/text.h"
#include "persistence/accounts.h"
#include "persistence/table_rows.h"

// The columns of player_data that are loaded, and what each is loaded into.
static void ForEachColumn(PlayerState& player, auto&& column) {
  // A column added here is selected and loaded, but WritePlayerData in player_save.cpp has its own
  // list and needs it too.
  column("gold", player.gold);
  column("pearls", player.pearls);
  column("exp", player.exp);
  column("hp", player.hp);
  column("map_id", player.mapId);
  column("pos_x", player.posX);
  column("pos_y", player.posY);
  column("selected_ammo", player.selectedAmmo);
  column("selected_harpoon", player.selectedHarpoon);
  column("equipped_elite", player.equippedElite);
  column("elite_points", player.elitePoints);
  column("worn_elite", player.wornElite);
  column("pirate_count", player.pirateCount);
  column("pirate_storage", player.pirateStorage);
  column("pirate_level2_count", player.pirateLevel2Count);
  column("pirate_level2_storage", player.pirateLevel2Storage);
  column("player_level", player.playerLevel);
  column("seer_vision_remaining", player.seerVisionRemaining);
  column("gunpowder_active", player.gunpowderActive);
  column("armor_active", player.armorActive);
  column("bp_medal_visible", player.bpMedalVisible);
  column("early_pirate_badge_visible", player.earlyPirateBadgeVisible);
  column("premium_until", player.premiumUntilUnix);
  column("premium_trial_granted", player.premiumTrialGranted);
}

static std::vector<DatabaseRow> SelectIfTableExists(DatabaseConnection& db,
                                                    std::string_view columns, std::string_view from,
                                                    int playerId) {
  try {
    return SelectExisting(db, columns, from, {{"id", playerId}});
  } catch (const DatabaseError& error) {
    // An unknown table counts as one without rows. Any other error goes on, since an empty list
    // would be saved later as the player's real one.
    if (error.number != DatabaseError::UnknownTable) throw;
    return {};
  }
}

PlayerLoadResult ReadPlayer(DatabaseConnection& db, int playerId) {
  PlayerLoadResult player;
  player.playerId = playerId;
  // These starting values hold where the row has no say: player 100 begins with the early badge
  // and without the medal, player 101 the other way round.
  const bool isEarlyPlayer = playerId >= 1 && playerId <= 100;
  player.earlyPirateBadgeVisible = isEarlyPlayer;
  player.bpMedalVisible = !isEarlyPlayer;

  std::string columns = "player_id";
  ForEachColumn(player, [&](const char* name, auto&) { columns += Concat(", ", name); });
  const auto rows =
      SelectExisting(db, columns, "FROM player_data WHERE player_id=@id", {{"id", playerId}});
  // The loop below then has nothing to read, and the player keeps the values set so far.
  if (rows.empty()) CreateStartingPlayerDataIfMissing(db, playerId);
  for (const auto& row : rows) {
    // The present value is the fallback, so the order matters: whatever is to serve as a default
    // must be set before this.
    ForEachColumn(player, [&](const char* name, auto& value) { value = row.Get(name, value); });
    // A first value in place of one of these would be a gift: without them it throws.
    for (const char* needed : {"gold", "pearls", "exp", "hp"}) row.Get<int32_t>(needed);
  }
  // The medal wins over the early badge. Player 50 with both stored as visible shows only the
  // medal, and a player above 100 never gets the badge, whatever his row says.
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

  // Counters fall back to 0, but a quest without an id throws.
  for (const auto& row : SelectIfTableExists(
           db, "quest_id, state, kills, kills2, collects, damage, daily_next_reset_utc",
           "FROM quest_progress WHERE player_id=@id", playerId))
    player.questData.push_back({row.Get<std::string>("quest_id"), row.Get("state", 0),
                                row.Get("kills", 0), row.Get("kills2", 0), row.Get("collects", 0),
                                row.Get("damage", 0), row.Get<int64_t>("daily_next_reset_utc", 0)});

  // Without a row marked as inside, `beforeEvent` stays empty, which tells that the player was not
  // on the event map.
  for (const auto& row : SelectIfTableExists(
           db, "previous_map_id, previous_pos_x, previous_pos_y",
           "FROM player_tropical_state WHERE player_id=@id AND is_inside", playerId))
    player.beforeEvent = {row.Get<std::string>("previous_map_id", "1-1"),
                          {row.Get("previous_pos_x", 0.f), row.Get("previous_pos_y", 0.f)}};
  return player;
}
