/*
 * Plays the part of a player through the ordinary client code. OnStart reads the settings and
 * starts Join, which waits for the network manager, sets up the message handlers and connects.
 * From then on the server's answers drive the login: registration, nonce, login, and after a
 * refusal the same again from Begin. When the player's data is ready, repeating timers take over
 * for sailing, boosting and attacking.
 */
#include "admin/headless_load_bot_client.h"

#include <algorithm>

#include "client/shell/login_manager.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "combat/speed_boost_ability.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/scene.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/network_manager.h"
#include "net/record.h"
#include "protocol/login_messages.h"
#include "world/ship_route_move.h"

static const Registered<HeadlessLoadBotClient> registered;
static const StartupFunction bootstrap(StartupFunction::AfterScene, 0,
                                       &HeadlessLoadBotBootstrap::EnsureLoadBotObjectExists);

// These pauses and limits are in seconds of world time.
static constexpr double connectTimeout = 20;
static constexpr double pauseAfterRefusal = 1.5;
// The server ignores whoever asks for a nonce within 3 seconds of the last one.
static constexpr double pauseBetweenNonces = 3.1;

// Calling it again does no harm to the count: a client that already exists, from the scene or an
// earlier call, keeps a second one from being made.
void HeadlessLoadBotBootstrap::EnsureLoadBotObjectExists() {
  World& world = World::Current();
  if (!LoadBotSettings::AreAskedFor() || world.FindFirst<HeadlessLoadBotClient>(true)) return;
  world.Instantiate(*world.Template("HeadlessLoadBotClient"));
  // Somebody may watch, but the login is the bot's.
  if (auto* login = world.FindFirst<LoginManager>()) login->GetObject().SetActive(false);
}

void HeadlessLoadBotClient::Fields(FieldVisitor& field) {
  field("requireLoadbotArg", requireLoadbotArg);
  field("managerWaitTimeoutSeconds", managerWaitTimeoutSeconds);
  settings.Fields(field);
}

// Does nothing in a world that runs a server. With requireLoadbotArg switched off in the template,
// the bot starts without any flag on the command line.
void HeadlessLoadBotClient::OnStart() {
  if (IsServerActive()) return;
  if (requireLoadbotArg && !LoadBotSettings::AreAskedFor())
    return Log(
        "[LoadBotClient] Disabled. Start with -loadbot (or at least -botIndex) to enable bot "
        "mode.");
  // Has to come before the settings are used: it makes the username and may change the frame rate
  // set on the next line.
  settings.ReadArguments();
  GetWorld().targetFrameRate = settings.framesPerSecond;
  Log("[LoadBotClient] username=", settings.username, " server=", settings.serverAddress);
  Start(Join());
}

// A coroutine: each wait gives the frame back to the world, which must go on running for the
// manager to appear and the connection to come up.
Routine HeadlessLoadBotClient::Join() {
  World& world = GetWorld();
  // Waits 2 seconds at the least, even if the template says 0.
  double end = world.time + std::max(managerWaitTimeoutSeconds, 2.0f);
  while (!world.FindFirst<NetworkManager>() && world.time < end) co_await NextFrame{};
  auto* manager = world.FindFirst<NetworkManager>();
  if (!manager) co_return LogError("[LoadBotClient] There is no network manager.");

  NetClient& client = NetClient::Current();
  // Handlers are in place before the connection is made, so no answer can arrive unheard. The
  // content of the registration's answer is ignored: if the name exists already, the login is
  // still tried.
  client.Handle<RegisterResponseMessage>(*this, [this](auto&) { AskForNonce(); });
  client.Handle<NonceResponseMessage>(
      *this, [this](auto& message) { OnNonce(message.nonce.value_or("")); });
  client.Handle<LoginResponseMessage>(*this, [this](auto& answer) { OnLoginResponse(answer); });
  client.Handle<PlayerDataReadyMessage>(*this, [this](auto&) { OnPlayerDataReady(); });

  manager->serverAddress = settings.serverAddress;
  manager->port = settings.port;
  Log("[LoadBotClient] transportMode=", settings.transportMode,
      " selected=ENet port=", settings.port);
  Log("[LoadBotClient] Transport=ENet target=", settings.serverAddress, ':', settings.port);
  // A client that is already active is not connected a second time; the loop below then just waits
  // for it.
  if (!client.IsActive()) manager->Connect();
  end = world.time + connectTimeout;
  while (!client.IsConnected() && world.time < end) co_await NextFrame{};
  if (!client.IsConnected()) co_return LogError("[LoadBotClient] Connect timeout.");
  Begin();
}

// Start of every login attempt, the first and the repeated ones. Without registration it asks for
// a nonce directly; with it, the handler of the registration's answer does so. The message carries
// the SHA-256 hash of the password.
void HeadlessLoadBotClient::Begin() {
  if (!settings.registersFirst) return AskForNonce();
  NetClient::Current().Send(
      RegisterMessage{settings.username, LoginManager::ComputeSHA256(settings.password)});
}

void HeadlessLoadBotClient::AskForNonce() {
  NetClient::Current().Send(NonceRequestMessage{settings.username});
}

void HeadlessLoadBotClient::OnNonce(const std::string& nonce) {
  // Kept so that OnLoginResponse can tell how long to wait before the next request.
  lastNonce = GetWorld().time;
  NetClient::Current().Send(LoginManager::AnswerNonce(nonce, settings.username, settings.password));
}

void HeadlessLoadBotClient::OnLoginResponse(const LoginResponseMessage& answer) {
  if (answer.success) return Log("[LoadBotClient] Login OK: ", settings.username);
  LogWarning("[LoadBotClient] Login failed for ", settings.username, ": ",
             answer.message.value_or(""));
  const double sinceNonce = GetWorld().time - lastNonce;
  // The longer of the two pauses wins. A refusal 0.4 s after the nonce waits 2.7 s, since 3.1 -
  // 0.4 is more than 1.5; one that comes 2 s after it waits 1.5 s. There is no limit to the number
  // of attempts.
  After(std::max(pauseAfterRefusal, pauseBetweenNonces - sinceNonce), [this] { Begin(); });
}

// Bots that were started together spread their first actions.
void HeadlessLoadBotClient::OnPlayerDataReady() {
  // Should the message come again, this keeps a second set of timers from doubling the load.
  if (std::exchange(isSailing, true)) return;
  Log("[LoadBotClient] Local player ready: ", settings.username);
  // The first run falls at a random moment between earliest and latest, the later ones follow at
  // the fixed interval. The ship is looked up on each run, and a run without one is skipped. The
  // action is copied because the timer outlives this function.
  const auto repeat = [this](float earliest, float latest, float interval, auto&& action) {
    Every(GetWorld().random.Float(earliest, latest), interval, [action] {
      if (NetIdentity* ship = LocalPlayer()) action(*ship->Get<ShipRouteMove>());
    });
  };
  repeat(0.2f, 1, settings.moveInterval, [this](ShipRouteMove& ship) { SailSomewhere(ship); });
  repeat(2, 6, settings.speedBoostInterval, [](ShipRouteMove& ship) {
    if (auto* boost = ship.Get<SpeedBoostAbility>()) boost->TryActivateBoost();
  });
  if (settings.attacks)
    repeat(0.4f, 2, settings.attackInterval, [this](ShipRouteMove& ship) { Attack(ship); });
}

void HeadlessLoadBotClient::SailSomewhere(ShipRouteMove& ship) {
  const Vec2 place = ship.GetObject().Position().XY();
  // The goal lies within moveRadius of where the ship is now, not of where it started, so over
  // time the bot drifts across the map.
  ship.OrderMove(place + GetWorld().random.InUnitCircle() * settings.moveRadius);
}

void HeadlessLoadBotClient::Attack(ShipRouteMove& ship) {
  auto* attack = ship.Get<NpcClickAttack>();
  PlayerHealth* found = attack ? GetAttackTarget(*ship.Identity()) : nullptr;
  if (found) attack->LoadBotTryAttackPlayer(*found->Identity(), "ammo_hollow");
}

// The last target stays the target for as long as it is in range and afloat.
PlayerHealth* HeadlessLoadBotClient::GetAttackTarget(const NetIdentity& ship) {
  const auto distanceTo = [from = ship.GetObject().Position()](const PlayerHealth& other) {
    return (other.GetObject().Position() - from).Length();
  };
  // Checked without a search, so a kept target costs little. Exactly attackRange away still counts
  // here, while a new target has to be nearer than that.
  if (target && !target->isDead && distanceTo(*target) <= settings.attackRange) return target.Get();
  // The search goes through every ship with health in the world, so it is limited to one per
  // interval, 0.2 s at the shortest. Calls in between return null and the bot holds its fire.
  if (!targetSearch.TryBegin(std::max(settings.targetSearchInterval, 0.2f))) return nullptr;
  target = nullptr;
  // Starts at the range and shrinks with each find. With a range of 14 and others at 10, 6 and 8,
  // the first two are taken in turn and the third is passed over, which leaves the one at 6.
  float nearest = settings.attackRange;
  GetWorld().ForEach<PlayerHealth>([&](PlayerHealth& other) {
    const float distance = distanceTo(other);
    if (other.IsLocalPlayer() || other.isDead || distance >= nearest) return;
    nearest = distance;
    target = other;
  });
  return target.Get();
}
