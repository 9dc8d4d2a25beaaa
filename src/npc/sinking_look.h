#pragma once
#include <string>
#include <vector>

#include "engine/routine.h"

class NetComponent;
class SpriteRenderer;

// What a client shows of a ship or an animal that can sink: its pictures, its click area, bar, name
// and rings. It stays whole until the last balls have arrived, fades, and is gone until it returns.
// While the own ship is on another map nothing of it is seen.
class SinkingLook {
 public:
  // `pictures` are children of the object. The first one goes down by `depth` while it fades.
  SinkingLook(NetComponent& entity, std::vector<std::string> pictures, float depth = 0)
      : entity(entity), pictures(std::move(pictures)), depth(depth) {}

  void OnClientStart(const std::string& mapId);
  void SetVisibleForMap(bool visible);
  bool IsOnShownMap() const { return isOnShownMap; }

  static constexpr double timeOfFlight = 0.6;  // of the last balls
  void Sink();
  void Return();
  // Calls overtake fields: this ends what was never seen to sink.
  void OnDeadChanged(bool isDead);

 private:
  enum class Stage { Afloat, Hit, Sinking, Gone };
  void Show(Stage next);
  void Fade(float opacity);
  Routine GoDown();
  std::vector<SpriteRenderer*> Sprites() const;

  NetComponent& entity;
  const std::vector<std::string> pictures;
  const float depth;
  Stage stage = Stage::Afloat;
  bool isOnShownMap = true;
  RoutineHandle sinking;
};
