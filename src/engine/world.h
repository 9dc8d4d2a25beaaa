#pragma once
#include <deque>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/key_value_store.h"
#include "engine/object.h"
#include "engine/per_world.h"
#include "engine/random.h"

// The places in a frame where the layers above do their share, in this order. Updates and due
// routines come between Input and Layout; late updates are followed by Layout once more, then Send;
// destroyed objects are released before Draw.
enum class FrameStep { Receive, Input, Layout, Send, Draw };

struct WorldSetup {
  bool headless = true;                // nothing is loaded for the eye or ear, or drawn
  std::vector<std::string> arguments;  // of the command line, without the program's name
  std::string settingsFile;            // empty: the user's settings are kept in memory only
};

// One running game: a server or one client. Whatever would exist once per program exists once per
// world, so one process runs a server and hundreds of clients, and a test moves their clocks. All
// its state belongs to the thread that steps it.
class World {
 public:
  explicit World(WorldSetup setup = {});
  ~World();
  static World& Current() { return *current; }
  static World* CurrentOrNone() { return current; }

  const bool headless;
  const std::vector<std::string> arguments;

  // Seconds since the start, constant within a frame, never scaled, paused or clamped.
  double time = 0, deltaTime = 0;
  uint64_t frame = 0;
  int targetFrameRate = 60;  // of the main loop; 0 = as fast as it goes
  Random random;
  KeyValueStore settings;  // the user's

  void Step(double seconds);  // one frame
  void OnFrame(FrameStep step, std::function<void()> action);

  Signal<> sceneLoaded, sceneUnloaded, quitting;
  Signal<bool> focusChanged, pauseChanged;
  // Fires `quitting` once, while network and database still work. The program then ends with
  // this exit code. What fails meanwhile may call it again with one of its own.
  void Quit(int code = 0);
  bool HasQuit() const { return quit; }
  int ExitCode() const { return exitCode; }

  Object& Create(std::string name, Object* parent = nullptr);
  // Ends an object and all below it, at once as far as anybody can ask: references read as none and
  // no lookup finds it. Its destroy steps and its memory follow at the end of the frame.
  void Destroy(Object* object);
  void Destroy(Component* component);
  void DestroyAfter(Object& object, double seconds);

  const std::vector<Object*>& Roots() const { return roots; }

  // The first object, active in the hierarchy, that literally has this name; if there is none and
  // the name contains "/", it is taken as a path.
  Object* FindActive(std::string_view name);
  Object* FindAny(std::string_view name, bool ignoreCase = false);  // inactive too
  // As FindActive, else the first element of the user interface with this name, inactive too.
  Object* FindInScene(std::string_view name);

  // Components of a type and those derived from it, in creation order, from a list that is kept up
  // to date: cheap enough for every frame.
  template <class T>
  T* FindFirst(bool inactiveToo = false);
  template <class T>
  std::vector<T*> FindAll(bool inactiveToo = false);
  template <class T>
  void ForEach(auto&& visit, bool inactiveToo = false);

  // Layers are named by the scene. -1: no such layer.
  int LayerNamed(std::string_view name) const;
  std::vector<std::string> layers{"Default", "UI"};

  // Scenes and templates: engine/scene.h tells how their files look.
  void LoadScenes(const std::vector<std::string>& names);
  // The template assets/templates/<name>.json, read once; none if there is no such file. It is a
  // tree of objects to look at and to copy, which no lookup finds and no step reaches.
  Object* Template(const std::string& name);
  // Copies a template or a live object with its values; references inside it lead to the copies.
  Object& Instantiate(const Object& original, Vec3 position, Object* parent = nullptr);
  Object& Instantiate(const Object& original, Object* parent = nullptr);

 private:
  friend class Component;
  friend class Object;
  friend class Routines;
  friend class SceneReader;
  friend class WorldScope;
  friend std::shared_ptr<void>& WorldSlot(size_t index);

  struct Entry {
    Component* component;
    void* match;
  };
  struct TypeList {
    void* (*cast)(Component*);
    std::vector<Entry> entries;  // by creation number
  };
  struct Membership {
    bool known = false;
    std::vector<TypeList*> lists;
  };
  // Components that have a step, in the order in which they take it.
  struct StepList {
    std::vector<Component*> components, added;
    void Merge(int ComponentType::*number);
    void Remove(Component* component);
  };

  template <class T>
  TypeList& ListOf();
  TypeList& MakeList(uint32_t query, void* (*cast)(Component*));
  void Register(Component& component);
  void RunStarts();
  void RunSteps(StepList& list, int ComponentType::*number, void (Component::*step)(),
                const char* name);
  void RunFrameStep(FrameStep step);
  void MakeDead(Object& object);
  void Release();
  void ReleaseObject(Object& object);
  void ReleaseComponent(Component& component);
  Object& MakeObject(std::string name, Object* parent, bool isTemplate);
  Object& CopyTree(const Object& original, Object* parent,
                   std::unordered_map<const Object*, Object*>& copies);
  void Activate(std::span<Object* const> objects);  // creates all before it enables any

  static inline thread_local World* current = nullptr;

  std::vector<Object*> roots, dying;
  std::vector<Component*> dyingComponents;
  std::unordered_map<std::string, Object*> templates;
  std::vector<std::pair<double, Ref<Object>>> delayedEnds;
  std::vector<Ref<Component>> starting, activating;
  StepList updating, lateUpdating;
  std::deque<TypeList> typeLists;
  std::vector<TypeList*> listByQuery;
  std::vector<Membership> listsByType;  // by the index of the component's class
  std::vector<std::function<void()>> frameSteps[5];
  std::unique_ptr<class Routines> routines;
  std::vector<std::shared_ptr<void>> slots;
  uint64_t lastCreation = 0;
  bool quit = false, hasScene = false;
  int exitCode = 0;
};

// Makes a world the current one for a block.
class WorldScope {
 public:
  explicit WorldScope(World& world) : previous(std::exchange(World::current, &world)) {}
  ~WorldScope() { World::current = previous; }
  WorldScope(const WorldScope&) = delete;

 private:
  World* previous;
};

template <class T>
World::TypeList& World::ListOf() {
  const uint32_t query = QueryNumber<T>();
  if (query < listByQuery.size() && listByQuery[query]) return *listByQuery[query];
  return MakeList(query, [](Component* c) -> void* { return dynamic_cast<T*>(c); });
}

template <class T>
void World::ForEach(auto&& visit, bool inactiveToo) {
  auto& entries = ListOf<T>().entries;
  for (size_t i = 0, count = entries.size(); i < count; ++i) {  // the visitor may create more
    Component* component = entries[i].component;
    if (component->IsAlive() && (inactiveToo || component->GetObject().IsActive()))
      visit(*static_cast<T*>(entries[i].match));
  }
}

template <class T>
T* World::FindFirst(bool inactiveToo) {
  for (auto& [component, match] : ListOf<T>().entries)
    if (component->IsAlive() && (inactiveToo || component->GetObject().IsActive()))
      return static_cast<T*>(match);
  return nullptr;
}

template <class T>
std::vector<T*> World::FindAll(bool inactiveToo) {
  std::vector<T*> found;
  ForEach<T>([&](T& match) { found.push_back(&match); }, inactiveToo);
  return found;
}
