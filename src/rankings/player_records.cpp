#include "rankings/player_records.h"

#include "engine/log.h"
#include "engine/world.h"
#include "persistence/database.h"
#include "persistence/database_manager.h"

void IncrementPlayerKillsAsync(int playerId, int count) {
  const auto* manager = World::Current().FindFirst<DatabaseManager>();
  if (playerId <= 0 || count <= 0 || !manager) return;
  Workers().Run([=, connectionString = manager->ConnectionString()] {
    try {
      DatabaseConnection(connectionString)
          .Execute("UPDATE player_data SET player_kills = player_kills + @c WHERE player_id=@id",
                   {{"c", count}, {"id", playerId}});
    } catch (const std::exception& error) {
      LogWarning("A player's kill was not counted: ", error.what());
    }
  });
}
