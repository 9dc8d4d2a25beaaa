/*
 * Gives MapSpawner a single kind, glitterCount pieces for each map, and copies its own settings
 * onto each before it is spawned.
 */
#include "npc/glitter_spawner.h"

#include "engine/fields.h"

static const Registered<GlitterSpawner> registered;

void GlitterSpawner::Fields(FieldVisitor& field) {
  MapSpawner::Fields(field);
  GlitterValues::Fields(field);
  field("glitterCount", glitterCount);
}

auto GlitterSpawner::Kinds() const -> std::vector<Kind> {
  return {
      {"Glitter", "GlitterPrefab", glitterCount, [this](Object& object, const std::string& map) {
         GlitterEntity& glitter = *object.Get<GlitterEntity>();
         // The cast assigns the GlitterValues part alone and leaves the entity's other fields as
         // they are.
         static_cast<GlitterValues&>(glitter) = *this;
         glitter.mapId = map;
       }}};
}
