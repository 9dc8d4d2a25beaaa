/*
 * Brings the dedicated server up: first the frame rate, then the network, then the lock on the
 * database. If one of the last two throws, the error is logged and the world quits with exit code
 * 1.
 */
#include "server/auto_start_server.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "persistence/database_manager.h"
#include "server/game_network_manager.h"

static const Registered<AutoStartServer> registered;

void AutoStartServer::Fields(FieldVisitor& field) { field("serverTargetFps", serverTargetFps); }

void AutoStartServer::OnStart() {
  World& world = GetWorld();
  // A setting of 30 becomes 60, and 200 becomes 120. The log below divides whole numbers, so 60
  // gives 16 ms.
  world.targetFrameRate = std::clamp(serverTargetFps, 60, 120);
  PrintLine(Concat("[SERVER CONFIG] targetFrameRate=", world.targetFrameRate));
  try {
    world.FindFirst<GameNetworkManager>()->StartDedicatedServer();
    world.FindFirst<DatabaseManager>()->LockDatabase();
  } catch (const std::exception& error) {
    LogError("The server cannot start. ", error.what());
    return world.Quit(1);
  }
  Log("SERVER STARTED (targetFPS=", world.targetFrameRate,
      ", frameTime=", 1000 / world.targetFrameRate, "ms)");
}
