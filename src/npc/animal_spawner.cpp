/*
 * Turns each configured AnimalType into a Kind for MapSpawner, which decides when and where to
 * create the objects and calls back to set up each one.
 */
#include "npc/animal_spawner.h"

#include "engine/fields.h"
#include "npc/animal_entity.h"

static const Registered<AnimalSpawner> registered;

void AnimalType::Fields(FieldVisitor& field) {
  field("template", templateName);
  field("animalName", animalName);
  field("count", count);
  field("hp", hp);
  field("minGold", minGold);
  field("maxGold", maxGold);
  field("minExp", minExp);
  field("maxExp", maxExp);
}

void AnimalSpawner::Fields(FieldVisitor& field) {
  MapSpawner::Fields(field);
  field("animalTypes", animalTypes);
}

auto AnimalSpawner::Kinds() const -> std::vector<Kind> {
  std::vector<Kind> kinds;
  // The setup functions refer to the elements of animalTypes rather than copying them, so the list
  // must not change while spawning, which is spread over frames, still goes on.
  for (const AnimalType& type : animalTypes)
    kinds.push_back({type.animalName, type.templateName, type.count,
                     [&type](Object& object, const std::string& map) {
                       AnimalEntity& animal = *object.Get<AnimalEntity>();
                       animal.animalName = type.animalName;
                       animal.mapId = map;
                       // Both are set, so that the animal starts at full health.
                       animal.hp = animal.maxHp = type.hp;
                       animal.minGoldReward = type.minGold;
                       animal.maxGoldReward = type.maxGold;
                       animal.minExpReward = type.minExp;
                       animal.maxExpReward = type.maxExp;
                       animal.ServerChooseRandomSpawnSprite();
                     }});
  return kinds;
}
