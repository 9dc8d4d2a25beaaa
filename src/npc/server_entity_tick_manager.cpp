#include "npc/server_entity_tick_manager.h"

#include <algorithm>

#include "engine/server_spike_diagnostics.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/guard.h"
#include "net/network.h"
#include "npc/animal_entity.h"
#include "npc/glitter_entity.h"
#include "npc/npc_auto_wander.h"
#include "npc/npc_ship.h"
#include "world/map_player_tracker.h"
#include "world/npc_route_move.h"
#include "world/ship_route_move.h"

static const Registered<ServerEntityTickManager> registered;

enum { Npcs, Animals, Glitters, Wanderers };

// How often a kind has its turn, and how many of it then think.
struct ServerEntityTickManager::Habit {
  struct Pace {
    double interval;
    size_t batch;
  };
  const char* sample;
  Pace usual, duringLogins;
  Tick tick;
};
const ServerEntityTickManager::Habit ServerEntityTickManager::habits[] = {
    {"ServerTick.Npcs",
     {0.08, 128},
     {0.16, 48},
     [](Component& one, float seconds) { static_cast<NpcShip&>(one).ServerTickNpc(seconds); }},
    {"ServerTick.Animals",
     {0.25, 96},
     {0.4, 32},
     [](Component& one, float seconds) {
       static_cast<AnimalEntity&>(one).ServerTickAnimal(seconds);
     }},
    {"ServerTick.Glitters",
     {0.2, 96},
     {0.35, 32},
     [](Component& one, float seconds) {
       static_cast<GlitterEntity&>(one).ServerTickGlitter(seconds);
     }},
    {"ServerTick.NpcWander",
     {0.25, 64},
     {0.4, 24},
     [](Component& one, float) {
       static_cast<NpcAutoWander_UseShipRouteMove&>(one).ServerTickWander();
     }},
};

ServerEntityTickManager& ServerEntityTickManager::Get() {
  World& world = World::Current();
  if (auto* found = world.FindFirst<ServerEntityTickManager>()) return *found;
  Object& object = world.Create("ServerEntityTickManager");
  object.survivesSceneChange = true;
  return object.Add<ServerEntityTickManager>();
}

void ServerEntityTickManager::Register(int kind, Component& entity) {
  auto& entries = Get().kinds[size_t(kind)].entries;
  const bool isKnown = std::any_of(entries.begin(), entries.end(),
                                   [&](const Entry& entry) { return entry.entity == &entity; });
  if (!isKnown) entries.push_back({entity});
}
void ServerEntityTickManager::Unregister(int kind, Component& entity) {
  for (Entry& entry : Get().kinds[size_t(kind)].entries)
    if (entry.entity == &entity) entry.entity = nullptr;
}

void ServerEntityTickManager::RegisterNpc(NpcShip& ship) { Register(Npcs, ship); }
void ServerEntityTickManager::RegisterAnimal(AnimalEntity& animal) { Register(Animals, animal); }
void ServerEntityTickManager::RegisterGlitter(GlitterEntity& one) { Register(Glitters, one); }
void ServerEntityTickManager::RegisterNpcWander(NpcAutoWander_UseShipRouteMove& wanderer) {
  Register(Wanderers, wanderer);
}
void ServerEntityTickManager::UnregisterNpc(NpcShip& ship) { Unregister(Npcs, ship); }
void ServerEntityTickManager::UnregisterAnimal(AnimalEntity& animal) {
  Unregister(Animals, animal);
}
void ServerEntityTickManager::UnregisterGlitter(GlitterEntity& one) { Unregister(Glitters, one); }
void ServerEntityTickManager::UnregisterNpcWander(NpcAutoWander_UseShipRouteMove& wanderer) {
  Unregister(Wanderers, wanderer);
}

void ServerEntityTickManager::SetNpcMoverActive(NpcRouteMove& mover, bool active) {
  auto& movers = Get().movers;
  const auto found = std::find(movers.begin(), movers.end(), &mover);
  if (active && found == movers.end()) movers.push_back(mover);
  if (!active && found != movers.end()) *found = nullptr;
}

void ServerEntityTickManager::SetLoginBurst(bool isOn) { Get().isLoginBurst = isOn; }

bool ServerEntityTickManager::IsAnybodyAtSea() {
  // Ships whose players are away stay at sea for a while.
  return MapPlayerTracker::HasAnyPlayers() || World::Current().FindFirst<ShipRouteMove>();
}

void ServerEntityTickManager::OnUpdate() {
  if (!IsServerActive()) return;
  const double now = GetWorld().time;
  const bool wasAsleep = std::exchange(isAsleep, !IsAnybodyAtSea());
  if (isAsleep) return;
  MoveShips();
  for (size_t i = 0; i < kinds.size(); ++i) {
    Kind& kind = kinds[i];
    if (wasAsleep) kind.nextBatch = now + 0.01 + 0.02 * double(i);  // each in a frame of its own
    if (now < kind.nextBatch) continue;
    const Habit::Pace& pace = isLoginBurst ? habits[i].duringLogins : habits[i].usual;
    kind.nextBatch = now + pace.interval;
    TickBatch(kind, habits[i], pace.batch);
  }
}

void ServerEntityTickManager::MoveShips() {
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  std::erase_if(movers, [](const auto& mover) { return !mover; });
  for (size_t i = 0, count = movers.size(); i < count; ++i)  // they may start and stop each other
    if (NpcRouteMove* mover = movers[i].Get())
      Guard(mover, "server tick", [&] { mover->ServerTickMovement(float(GetWorld().deltaTime)); });
  ServerSpikeDiagnostics::RecordSample("ServerTick.NpcMovers", sample);
}

void ServerEntityTickManager::TickBatch(Kind& kind, const Habit& habit, size_t most) {
  const int64_t sample = ServerSpikeDiagnostics::BeginSample();
  const double now = GetWorld().time;
  size_t processed = 0;
  for (size_t unseen = kind.entries.size(); unseen > 0 && processed < most; --unseen) {
    if (kind.cursor >= kind.entries.size()) kind.cursor = 0;
    Entry& entry = kind.entries[kind.cursor];
    Component* entity = entry.entity.Get();
    if (!entity) {
      entry = kind.entries.back();
      kind.entries.pop_back();
      continue;
    }
    ++kind.cursor;
    ++processed;
    const double last = std::exchange(entry.lastTick, now);
    const double seconds = last > 0 ? std::min(now - last, 1.0) : habit.usual.interval;
    Guard(entity, "server tick", [&] { habit.tick(*entity, float(seconds)); });
  }
  if (sample)
    ServerSpikeDiagnostics::RecordSample(
        habit.sample, sample, Concat("total=", kind.entries.size(), " processed=", processed),
        int(processed));
}
