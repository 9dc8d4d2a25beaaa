#pragma once
#include "npc/map_spawner.h"

// One kind of sea animal, and how many of it each map gets.
struct AnimalType {
  std::string templateName, animalName = "Whale";
  int count = 3;
  int hp = 500, minGold = 100, maxGold = 100, minExp = 50, maxExp = 50;

  void Fields(FieldVisitor& field);
};

// Fills maps with sea animals.
class AnimalSpawner : public MapSpawner {
 public:
  AnimalSpawner() : MapSpawner({"SpawnAnimal", "AnimalSpawn", "animals", "Animals"}) {}

  void Fields(FieldVisitor& field) override;

 private:
  std::vector<Kind> Kinds() const override;

  std::vector<AnimalType> animalTypes;
};
