/*
 * Joins the filling of maps from MapSpawner with the settings in GlitterValues, so that a
 * spawner's fields are the very values its pieces receive.
 */
#pragma once
#include "npc/glitter_entity.h"
#include "npc/map_spawner.h"

// Strews flotsam over maps.
class GlitterSpawner : public MapSpawner, public GlitterValues {
 public:
  GlitterSpawner() : MapSpawner({"SpawnGlitter", "GlitterSpawn", "glitters", "Glitters"}) {}

  void Fields(FieldVisitor& field) override;

 private:
  std::vector<Kind> Kinds() const override;
  Vec3 FindPlace(const std::string& map) const override { return GlitterEntity::FindPlace(map); }

  int glitterCount = 25;  // on each map
};
