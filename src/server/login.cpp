/*
 * Takes one login request from the queue to a ship in the open world. Run is a routine that gives
 * up the frame while it waits: it asks for bans, then for the password, makes the ship in GetShip,
 * applies the stored state step by step and opens the ship to others in ShowShip. Answers from the
 * database land in ban, account and stored, which Run polls. After a wait it asks again whether
 * the client or the ship is still there, since either may have gone meanwhile.
 */
#include "server/login.h"

#include "combat/player_health.h"
#include "combat/running_times.h"
#include "engine/log.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"
#include "guilds/guild_system.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "player/loaded_player.h"
#include "protocol/login_messages.h"
#include "protocol/presence_messages.h"
#include "rankings/battle_points_system.h"
#include "rankings/hall_of_fame_system.h"
#include "server/game_network_manager.h"
#include "server/server_login_system.h"
#include "server/server_manager.h"
#include "visibility/login_spawn_visibility_gate.h"
#include "visibility/world_resync.h"
#include "world/server_tropical_system.h"
#include "world/ship_route_move.h"

namespace {
// The stored state reaches the ship in parts, one a frame.
struct LoadingStep {
  // Told to the client just before the step is applied, so the text names the work that is about
  // to happen.
  float progress;
  const char* status;
  void (*apply)(Object& ship, const PlayerLoadResult& stored);
};
// The values rise from 0.6 to 0.88, which keeps them between the 0.5 that Run tells before loading
// and the 0.9 after the last step. A new step has to fit in between, or the client's progress runs
// backwards.
constexpr LoadingStep loadingSteps[] = {
    {0.6f, "Applying data...",
     [](Object& ship, const PlayerLoadResult& stored) {
       ApplyLoadedPlayerBadges(ship, stored);
       ApplyLoadedPlayerCoreStats(ship, stored);
     }},
    {0.7f, "Preparing map...", ApplyLoadedPlayerMap},
    {0.75f, "Loading ship...", ApplyLoadedPlayerElite},
    {0.8f, "Loading inventory...", ApplyLoadedPlayerInventory},
    {0.85f, "Loading quests...", ApplyLoadedPlayerCombatAndQuest},
    {0.88f, "Loading profile...", ApplyLoadedPlayerFinalVisuals},
};
}  // namespace

// Waiting logins ask again and again. On a slow server the attempt still starts the cooldown, with
// retryPause, so the waiting text goes out once per pause and not every frame; on a quick one the
// next login has to wait 0.25 seconds.
bool LoginPassage::LetsPass(const Ref<Connection>& client, bool isServerQuick) {
  static constexpr double pauseAfterLogin = 0.25;
  if (!trying.TryBegin(isServerQuick ? pauseAfterLogin : retryPause)) return false;
  if (!isServerQuick && client)
    client->Send(LoadingProgressMessage{progress, "Waiting for server..."});
  return isServerQuick;
}

// The parameter is empty after the move, so client is read from the member. This relies on request
// being declared before client in the class.
Login::Login(ServerManager& server, std::shared_ptr<const LoginRequest> request)
    : server(server), request(std::move(request)), client(this->request->client) {}

bool Login::IsClientHere() const { return client && client->IsOpen(); }
// A ship that was at sea counts without its client; a fresh one is given up as soon as the client
// has gone.
bool Login::IsShipHere() const { return ship && (isBackInTime || IsClientHere()); }

void Login::Tell(float progress, const char* status) {
  if (client) client->Send(LoadingProgressMessage{progress, status});
}

// Each waiting loop ends either with an answer or with the client's departure, and the check
// behind it tells which. Only after that check may the answer be read.
Routine Login::Run() {
  auto& database = *server.GetWorld().FindFirst<DatabaseManager>();
  Tell(0.1f, "Verifying...");
  BanSystem::IsBannedAsync(request->username, Into(&Login::ban));
  while (IsClientHere() && !ban) co_await NextFrame{};
  if (!IsClientHere()) co_return;
  // Nothing is sent here and client stays set, so EndIfUnfinished can still answer with a server
  // error.
  if (ban->isUnknown) co_return;
  if (ban->isBanned) co_return Refuse(ban->Text());

  database.LoginWithNonceAsync(request->username, request->baseHash, request->challengeHash,
                               request->nonce, Into(&Login::account));
  while (IsClientHere() && !account) co_await NextFrame{};
  if (!IsClientHere()) co_return;
  if (!account->success) co_return RefuseUnverified();
  // Only a verified password clears the count that LoginDesk asks before it accepts a login.
  server.failedLogins.Forget(GameNetworkManager::GetConnectionIp(*client), request->username);

  while (IsClientHere() && !server.LetsPass(server.spawning, client)) co_await NextFrame{};
  if (!IsClientHere()) co_return;
  // No frame passes between the check above and this call, so GetShip may use client without
  // testing it.
  GetShip();
  Tell(0.5f, "Loading data...");
  // From here on IsShipHere decides, so the loading of a ship that was at sea goes on when its
  // client leaves.
  database.LoadAllPlayerDataAsync(account->playerId, Into(&Login::stored));
  while (IsShipHere() && !stored) co_await NextFrame{};
  while (IsShipHere() && !server.LetsPass(server.loading, client)) co_await NextFrame{};
  if (!IsShipHere()) co_return;
  if (!stored->error.empty()) {
    LogError("LoadAllPlayerDataAsync error: ", stored->error);
    // The ship has none of its stored state yet, so it is taken out of the world instead of being
    // shown.
    server.GetWorld().Destroy(&ship->GetObject());
    co_return;
  }
  // Comes before the loading steps because they read the same stored data. A ship that was still
  // at sea is left out.
  if (auto* event = ServerTropicalSystem::Instance(); event && !isBackInTime)
    event->SendBack(*stored);
  // The account may have got a new name since its password was checked.
  ship->Get<ShipRouteMove>()->SetPlayerInfo(stored->username, account->playerId);

  for (const LoadingStep& step : loadingSteps) {
    // The sample ends before the routine gives up the frame, so it measures the step and not the
    // wait.
    const int64_t sample = ServerSpikeDiagnostics::BeginSample();
    Tell(step.progress, step.status);
    step.apply(ship->GetObject(), *stored);
    ServerSpikeDiagnostics::RecordLoginApplyMs(sample);
    co_await NextFrame{};
    if (!IsShipHere()) co_return;
  }
  Tell(0.9f, "Finalizing...");
  // Closes what BeginStoredState opened in GetShip. It has to follow the last step and precede
  // ShowShip, so that others meet the ship only with its state complete.
  database.FinishStoredState(ship->GetObject(), *stored);
  ShowShip();

  Tell(0.95f, "Synchronizing world...");
  WorldResync::RebuildAround(*ship);
  co_await NextFrame{};
  // The ship is in the open world by now and stays there; only the messages to the client are
  // dropped.
  if (!IsClientHere()) co_return;
  Tell(1, "Ready!");
  client->Send(PlayerDataReadyMessage{});
  // Marks the login as over. EndIfUnfinished then finds no client and refuses nobody.
  client = nullptr;
}

// Needs a client, which the callers have checked. One that has not been let in keeps its
// connection and can try again; clearing client makes a second refusal impossible through
// EndIfUnfinished.
void Login::Refuse(const std::string& why) {
  client->Send(LoginResponseMessage{false, why});
  // Who has been let in already begins anew with a new connection.
  if (client->IsReady()) client->Close();
  client = nullptr;
}

void Login::EndIfUnfinished() {
  if (IsClientHere()) Refuse("Server error!");
}

void Login::RefuseUnverified() {
  // A failure of the database is not counted against the player, only a wrong name or password is.
  if (!account->error.empty()) return Refuse("Server error!");
  server.failedLogins.Count(GameNetworkManager::GetConnectionIp(*client), request->username,
                            server.GetWorld().time);
  Refuse("Wrong username or password!");
}

// The ship of an earlier session never comes back, only its state. Nobody else sees the new one
// yet, and it is on no map.
void Login::GetShip() {
  World& world = server.GetWorld();
  // The earlier session is taken over before the new ship is made, and the result decides whether
  // this login may go on without its client.
  isBackInTime = world.FindFirst<ServerLoginSystem>()->TakeOver(account->playerId);
  if (isBackInTime) Tell(0.2f, "Resetting old ship...");
  Tell(0.3f, isBackInTime ? "Creating fresh ship..." : "Creating ship...");
  const int64_t spawning = ServerSpikeDiagnostics::BeginSample();
  // Who has no stored place yet starts here, in the free water around the first map's centre.
  const Vec3 start(world.random.InUnitCircle() * 4);
  Object& object = world.Instantiate(
      *world.Template(world.FindFirst<GameNetworkManager>()->playerTemplate), start);
  // Set before AddPlayer below, so the ship is already hidden when it joins the network.
  object.GetOrAdd<LoginSpawnVisibilityGate>().hiddenFromOtherPlayers = true;
  world.FindFirst<DatabaseManager>()->BeginStoredState(object, account->playerId);
  auto& identity = *object.Get<ShipRouteMove>();
  // The name from the account serves until the stored data arrives; Run then sets it again.
  identity.SetPlayerInfo(account->username, account->playerId);
  identity.SetRegistrationDate(account->registrationDate);
  ServerSpikeDiagnostics::RecordLoginSpawnMs(spawning);

  client->Send(LoginResponseMessage{true, "Login successful!"});
  const int64_t adding = ServerSpikeDiagnostics::BeginSample();
  NetServer::Current().AddPlayer(*client, object);
  ServerSpikeDiagnostics::RecordNetworkAddPlayerMs(adding);
  ship = object.Get<NetIdentity>();
  // So that it stays there if the connection closes before it is complete.
  if (isBackInTime) ServerLoginSystem::RegisterConnection(account->playerId, *client);
  Tell(0.4f, "Spawning on server...");
}

void Login::ShowShip() {
  World& world = server.GetWorld();
  RunningTimes::Resume(ship->GetObject());
  // The flag has to fall before the observers are rebuilt, or the rebuild would still find the
  // ship hidden.
  ship->Get<LoginSpawnVisibilityGate>()->hiddenFromOtherPlayers = false;
  NetServer::Current().RebuildObservers(*ship);
  // A ship that was at sea may arrive here without a client, so there may be no connection to
  // register.
  if (client) ServerLoginSystem::RegisterConnection(account->playerId, *client);

  if (auto* guilds = world.FindFirst<GuildSystem>()) guilds->LoadPlayerGuildTag(account->playerId);
  if (auto* fame = world.FindFirst<HallOfFameSystem>()) fame->LoadPlayerMedal(account->playerId);
  if (auto* points = BattlePointsSystem::Instance())
    points->LoadPlayerBattlePoints(account->playerId);
  if (client && ship->Get<PlayerHealth>()->isDead)
    client->Send(PlayerHealth::GetRememberedDeathMessage(account->playerId));
}
