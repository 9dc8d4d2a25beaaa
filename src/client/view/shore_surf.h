#pragma once
#include "engine/draw/mesh_renderer.h"

// Foam that rolls in on the shore of an island all around, over the sea and under the island. The
// texture's lower edge is the waterline; it repeats along the shore.
class ShoreSurf final : public MeshRenderer {
 public:
  void Fields(FieldVisitor& field) override;
  void OnCreate() override;

 private:
  float reach = 0.8f;  // how far out it begins
};
