#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/component.h"
#include "engine/vector.h"

class BoxCollider;

// Puts into the sea of some maps what belongs there, once the server runs. All spawners together
// make two objects a frame, so that no frame suffers. What they made lives on by itself, and leaves
// with its spawner.
class MapSpawner : public Component {
 public:
  // Whoever wants to spawn asks each time, waits for another frame if he may not, and tells if he
  // did.
  static bool CanSpawnThisFrame();
  static void RegisterSpawn();

  // The middle of some cell in open water, off the map's edges and off the guild islands of the
  // named map. Without a sea box it is looked for within the circle.
  static Vec3 GetRandomGridPosition(const BoxCollider* sea, Vec2 fallbackCenter,
                                    float fallbackRadius, const std::string& avoidGuildIslandMapId);
  static constexpr float guildIslandDistance = 7;

  std::string mapId = "1-1";
  std::vector<std::string> extraMapIds;  // get the same

  void SpawnForMap(const std::string& targetMapId);  // all of it at once

  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnDestroy() override;

 protected:
  struct Words {
    const char *operation, *sample, *things, *all;  // as logs and measurements call them
  };
  explicit MapSpawner(Words words) : words(words) {}

  // One kind of what each map gets.
  using SetUp = std::function<void(Object& object, const std::string& map)>;
  struct Kind {
    std::string name, templateName;
    int count = 0;
    SetUp setUp;  // before anybody sees it
  };
  virtual std::vector<Kind> Kinds() const = 0;
  virtual Vec3 FindPlace(const std::string& map) const;

  void Spawn(Object& object);

 private:
  Routine FillMaps();
  std::vector<Kind> KnownKinds(const std::string& map) const;
  bool TrySpawn(const Kind& kind, int index, const std::string& map);

  const Words words;
  Vec2 spawnCenter;
  float spawnRadius = 50;
  std::vector<Ref<Object>> spawned;
};
