#pragma once
#include <array>
#include <vector>

#include "engine/component.h"

class AnimalEntity;
class GlitterEntity;
class NpcAutoWander_UseShipRouteMove;
class NpcRouteMove;
class NpcShip;

// Lets computer ships, animals and flotsam think on the server: not each in every frame but some at
// a time, so that a frame costs the same however many there are, and fewer while players log in.
// Only ships under way are moved in every frame. While nobody is at sea, everything rests.
//
// They register themselves when they start on the server, and unregister when they stop.
class ServerEntityTickManager final : public Component {
 public:
  static void RegisterNpc(NpcShip& ship);
  static void RegisterNpcWander(NpcAutoWander_UseShipRouteMove& wanderer);
  static void RegisterAnimal(AnimalEntity& animal);
  static void RegisterGlitter(GlitterEntity& glitter);
  static void UnregisterNpc(NpcShip& ship);
  static void UnregisterNpcWander(NpcAutoWander_UseShipRouteMove& wanderer);
  static void UnregisterAnimal(AnimalEntity& animal);
  static void UnregisterGlitter(GlitterEntity& glitter);
  // When a computer ship begins a route, and when it stops.
  static void SetNpcMoverActive(NpcRouteMove& mover, bool active);
  // While players log in, fewer have their turn.
  static void SetLoginBurst(bool isOn);

  void OnUpdate() override;

 private:
  using Tick = void (*)(Component& entity, float seconds);
  struct Entry {
    Ref<Component> entity;  // none once it has left
    double lastTick = 0;
  };
  struct Kind {
    std::vector<Entry> entries;
    size_t cursor = 0;
    double nextBatch = 0;
  };
  struct Habit;
  static const Habit habits[4];

  static ServerEntityTickManager& Get();
  static void Register(int kind, Component& entity);
  static void Unregister(int kind, Component& entity);
  static bool IsAnybodyAtSea();
  void MoveShips();
  void TickBatch(Kind& kind, const Habit& habit, size_t most);

  std::array<Kind, 4> kinds;
  std::vector<Ref<NpcRouteMove>> movers;
  bool isAsleep = true, isLoginBurst = false;
};
