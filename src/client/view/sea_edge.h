#pragma once
#include "engine/draw/mesh_renderer.h"
#include "world/map_followers.h"

// Where the sea of a map ends, it goes on as dark water that belongs to nobody.
class SeaEdge final : public MeshRenderer, public MapView {
 public:
  void UpdateSeaBounds(BoxCollider& sea) override;
};
