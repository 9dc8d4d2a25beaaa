/*
 * Starts the server in steps spread over frames, then runs the login queue. OnStart brings the
 * settings into range, opens the desk and starts StartUp, which sets isReady once the database has
 * its tables. From then on, OnUpdate takes waiting requests from the queue and tells the others
 * their positions. Each login runs as a routine of its own, and LetsPass holds its heavy parts to
 * the server's frame rate.
 */
#include "server/server_manager.h"

#include <algorithm>

#include "admin/admin_console.h"
#include "admin/anti_cheat_system.h"
#include "admin/ban_list.h"
#include "admin/suspicious_activity_logger.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "guilds/guild_system.h"
#include "market/bid_market_system.h"
#include "market/web_shop.h"
#include "net/guard.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "net/record.h"
#include "npc/server_entity_tick_manager.h"
#include "persistence/database_manager.h"
#include "protocol/presence_messages.h"
#include "rankings/battle_points_system.h"
#include "rankings/hall_of_fame_system.h"
#include "server/server_performance.h"
#include "social/chat_system.h"
#include "social/ship_spy_server.h"
#include "visibility/world_resync.h"
#include "world/ship_route_move.h"

static const Registered<ServerManager> registered;

// Creates a system, unless the scene holds one already.
template <class System>
static void Create(World& world, const char* name) {
  if (!world.FindFirst<System>(true)) world.Create(name).Add<System>();
}

// Systems that need no settings, so that no scene names them, and their objects.
static constexpr std::pair<const char*, void (*)(World&, const char*)> serverSystems[] = {
    {"WorldResync", Create<WorldResync>},
    {"BidMarketSystem", Create<BidMarketSystem>},
    {"WebShop", Create<WebShop>},
    {"[AntiCheat] Logger", Create<SuspiciousActivityLogger>},
    {"[AntiCheat] BanSystem", Create<BanSystem>},
    {"[AntiCheat] Detection", Create<AntiCheatSystem>},
    {"[AntiCheat] DedicatedConsole", Create<DedicatedServerConsole>},
    {"[Guild] GuildSystem", Create<GuildSystem>},
    {"[Chat] ChatSystem", Create<ChatSystem>},
    {"[ShipSpy] Server", Create<ShipSpyServer>},
    {"[HallOfFame] HallOfFameSystem", Create<HallOfFameSystem>},
    {"[BattlePoints] BattlePointsSystem", Create<BattlePointsSystem>},
};

void ServerManager::Fields(FieldVisitor& field) {
  field("queueProgressBroadcastInterval", queueProgressBroadcastInterval);
  field("loginSpawnMinQuietFps", loginSpawnMinQuietFps);
  field("loginSpawnMaxQuietFrameMs", loginSpawnMaxQuietFrameMs);
}

void ServerManager::OnStart() {
  if (!IsServerActive()) return;
  // Settings outside their range are moved to its nearer end: a broadcast interval of 5 becomes 2,
  // and one of 0.1 becomes 0.75.
  const auto limit = [](auto& value, auto low, auto high) { value = std::clamp(value, low, high); };
  limit(queueProgressBroadcastInterval, 0.75f, 2.0f);
  limit(loginSpawnMinQuietFps, 58.0f, 60.0f);
  limit(loginSpawnMaxQuietFrameMs, 16.7f, 20.0f);

  desk.Open();
  NetServer& net = NetServer::Current();
  net.Handle<ThinBotMoveMessage>(*this, [](Connection& client, ThinBotMoveMessage& move) {
    if (auto* ship = client.Player()->Get<ShipRouteMove>())
      ship->ServerOrderMove({move.offsetX, move.offsetY});
  });
  net.connectionClosed.Add(*this, [this](Connection& client) { desk.Forget(client); });
  Start(StartUp());
}

// A step a frame. One that fails doesn't keep the others from theirs.
Routine ServerManager::StartUp() {
  auto& database = *GetWorld().FindFirst<DatabaseManager>();
  // The steps below refer to this and to the database. Both live in the routine's own frame, so
  // they outlast the waits between the steps.
  bool hasSchema = false;
  const std::function<void()> steps[] = {
      [&] { hasSchema = database.EnsureTables(); },
      [this] { CreateServerSystems(); },
      [this] {  // the first ship is the slowest
        // A ship is built from the player template and destroyed at once, so that this cost falls
        // into the start-up and not on the first login.
        World& world = GetWorld();
        const auto& name = world.FindFirst<NetworkManager>()->playerTemplate;
        world.Destroy(&world.Instantiate(*world.Template(name)));
      },
  };
  for (auto step : steps) {
    const int64_t sample = ServerSpikeDiagnostics::BeginSample();
    Guard(this, "start-up", step);
    ServerSpikeDiagnostics::RecordSample("ServerManager.StartupInit", sample);
    co_await NextFrame{};
  }
  // Reached when the tables are missing or the first step failed. It tries again every 10 seconds,
  // and isReady stays false for as long as that takes.
  while (!hasSchema) {
    LogError("The database lacks what players are stored in: nobody can log in yet.");
    co_await Seconds{10};
    hasSchema = database.EnsureTables();
  }
  isReady = true;
}

void ServerManager::CreateServerSystems() {
  for (auto [name, create] : serverSystems) create(GetWorld(), name);
}

void ServerManager::OnUpdate() {
  if (!IsServerActive()) return;
  // Runs a step and records its time under the given name.
  const auto takeTurn = [](const char* name, auto&& step) {
    const int64_t sample = ServerSpikeDiagnostics::BeginSample();
    step();
    ServerSpikeDiagnostics::RecordSample(name, sample);
  };
  takeTurn("ServerManager.LoginQueue", [&] { StartQueuedLogins(); });
  takeTurn("ServerManager.QueueProgress", [&] { TellQueuePositions(); });
  // The tick manager is told on each frame, so the burst ends by itself once no login is waiting
  // or under way.
  ServerEntityTickManager::SetLoginBurst(logins.WaitingCount() || LoginsUnderWay());
}

void ServerManager::StartQueuedLogins() {
  // Starts one login a frame at most, however many are waiting.
  if (auto request = logins.TakeNext()) Start(LogIn(std::move(request)));
}

// The routine owns the request and the Login, so both last through the waits inside Run.
// EndIfUnfinished comes after Run to close a login that stopped halfway.
Routine ServerManager::LogIn(std::shared_ptr<const LoginRequest> request) {
  Login login(*this, std::move(request));
  co_await login.Run();
  login.EndIfUnfinished();
}

void ServerManager::TellQueuePositions() {
  // The order matters: with nobody waiting the cooldown isn't begun, so an empty queue doesn't use
  // up the interval of the next player to arrive.
  if (logins.WaitingCount() && queueProgress.TryBegin(queueProgressBroadcastInterval))
    logins.TellPositions();
}

bool ServerManager::LetsPass(LoginPassage& passage, const Ref<Connection>& client) {
  const float fps = ServerPerformance::SmoothedServerFps();
  const float frameMs = ServerPerformance::SmoothedServerFrameMs();
  const bool isQuick =
      !fps || (fps >= loginSpawnMinQuietFps && frameMs <= loginSpawnMaxQuietFrameMs);
  return passage.LetsPass(client, isQuick);
}
