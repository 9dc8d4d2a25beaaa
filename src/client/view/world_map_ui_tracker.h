#pragma once
#include "engine/component.h"
#include "world/map_followers.h"

// On the picture of all seas: of the children named as maps, only that of the own ship's map shows.
class WorldMapUITracker : public Component, public MapView {
 public:
  void RefreshNow();
  void UpdateSeaBounds(BoxCollider&) override { RefreshNow(); }

  void OnCreate() override;
  void OnEnable() override { RefreshNow(); }
};
