#include "server/server_manager.h"

#include <algorithm>

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/world.h"
#include "net/guard.h"
#include "net/network.h"
#include "net/network_manager.h"
#include "persistence/database_manager.h"
#include "server/server_spike_diagnostics.h"

static const Registered<ServerManager> registered;

// Systems that need no settings, so that no scene names them: the object and its component.
static constexpr std::pair<const char*, const char*> serverSystems[] = {
    {"BidMarketSystem", "BidMarketSystem"},
    {"[AntiCheat] Logger", "SuspiciousActivityLogger"},
    {"[AntiCheat] BanSystem", "BanSystem"},
    {"[AntiCheat] Detection", "AntiCheatSystem"},
    {"[AntiCheat] ConsoleCommands", "ConsoleAdminCommands"},
    {"[AntiCheat] DedicatedConsole", "DedicatedServerConsole"},
    {"[Guild] GuildSystem", "GuildSystem"},
    {"[Chat] ChatSystem", "ChatSystem"},
    {"[HallOfFame] HallOfFameSystem", "HallOfFameSystem"},
    {"[BattlePoints] BattlePointsSystem", "BattlePointsSystem"},
};

ServerManager* ServerManager::Instance() {
  return IsServerActive() ? World::Current().FindFirst<ServerManager>() : nullptr;
}

void ServerManager::Fields(FieldVisitor& field) {
  field("queueProgressBroadcastInterval", queueProgressBroadcastInterval);
  field("loginSpawnMinQuietFps", loginSpawnMinQuietFps);
  field("loginSpawnMaxQuietFrameMs", loginSpawnMaxQuietFrameMs);
  field("maxWorldResyncRequestsPerFrame", maxWorldResyncRequestsPerFrame);
  field("maxAoiRebuildPerFrame", maxAoiRebuildPerFrame);
  field("minAoiRebuildIntervalPerMatch", minAoiRebuildIntervalPerMatch);
  field("maxFullResyncPerFrame", maxFullResyncPerFrame);
  field("maxFullResyncMsPerFrame", maxFullResyncMsPerFrame);
}

void ServerManager::OnStart() {
  if (!IsServerActive()) return;
  const auto limit = [](auto& value, auto low, auto high) { value = std::clamp(value, low, high); };
  limit(queueProgressBroadcastInterval, 0.75f, 2.0f);
  limit(loginSpawnMinQuietFps, 58.0f, 60.0f);
  limit(loginSpawnMaxQuietFrameMs, 16.7f, 20.0f);
  limit(maxWorldResyncRequestsPerFrame, 1, 4);
  limit(maxAoiRebuildPerFrame, 16, 48);
  limit(maxFullResyncPerFrame, 8, 24);
  limit(maxFullResyncMsPerFrame, 0.25f, 1.25f);
  Start(StartUp());
}

// A step a frame. One that fails doesn't keep the others from theirs.
Routine ServerManager::StartUp() {
  void (*const steps[])(ServerManager&) = {
      [](ServerManager& self) { self.GetWorld().FindFirst<DatabaseManager>()->EnsureTables(); },
      [](ServerManager& self) { self.CreateServerSystems(); },
      [](ServerManager& self) {  // the first ship is the slowest
        World& world = self.GetWorld();
        const auto& name = world.FindFirst<NetworkManager>()->playerTemplate;
        world.Destroy(&world.Instantiate(*world.Template(name)));
      },
  };
  for (auto step : steps) {
    const int64_t sample = ServerSpikeDiagnostics::BeginSample();
    Guard(this, "start-up", [&] { step(*this); });
    ServerSpikeDiagnostics::RecordSample("ServerManager.StartupInit", sample);
    co_await NextFrame{};
  }
  isReady = true;
}

void ServerManager::CreateServerSystems() {
  for (auto [name, component] : serverSystems)
    if (const ComponentType* type = ComponentType::Find(component))
      GetWorld().Create(name).Add(*type);
}

void ServerManager::OnUpdate() {
  if (!IsServerActive()) return;
  const auto takeTurn = [this](const char* name, void (ServerManager::*queue)()) {
    const int64_t sample = ServerSpikeDiagnostics::BeginSample();
    (this->*queue)();
    ServerSpikeDiagnostics::RecordSample(name, sample);
  };
  takeTurn("ServerManager.LoginQueue", &ServerManager::StartQueuedLogins);
  takeTurn("ServerManager.QueueProgress", &ServerManager::BroadcastQueueProgress);
  takeTurn("ServerManager.LoginFinalizeQueue", &ServerManager::FinalizeLogins);
  takeTurn("ServerManager.PlayerDataApplyQueue", &ServerManager::ApplyLoadedPlayers);
  takeTurn("ServerManager.WorldResyncRequests", &ServerManager::AnswerWorldResyncRequests);
  takeTurn("ServerManager.AOIQueue", &ServerManager::RebuildObserversAroundPlayers);
  takeTurn("ServerManager.FullResyncQueue", &ServerManager::ResyncObjects);
}
