#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/component_type.h"
#include "engine/ref.h"
#include "engine/routine.h"

class FieldVisitor;
class Object;
class World;

// Behaviour attached to an object. Override only the steps you need, publicly; they come in the
// order below. An exception in one is logged and skips the rest of that step only.
class Component : public Referable {
 public:
  virtual ~Component() = default;

  virtual void Fields(FieldVisitor&) {}  // names the data that scenes set and clones copy
  virtual void OnCreate() {}             // once, when it first exists on an active object
  virtual void OnEnable() {}
  virtual void OnStart() {}  // once, before its first update
  virtual void OnUpdate() {}
  virtual void OnLateUpdate() {}
  virtual void OnDisable() {}
  virtual void OnDestroy() {}

  Object& GetObject() const { return *object; }
  bool HasObject() const { return object; }  // not yet while it is constructed
  World& GetWorld() const;
  const std::string& ClassName() const { return type->name; }

  bool IsEnabled() const { return enabled; }
  void SetEnabled(bool value);
  bool IsRunning() const { return running; }  // enabled, on an active object

  template <class T>
  T* Get() const;  // on the same object

  RoutineHandle Start(Routine routine);
  RoutineHandle After(double seconds, std::function<void()> action);
  RoutineHandle Every(double first, double period, std::function<void()> action);

 private:
  friend class Object;
  friend class Routines;
  friend class World;

  void Create();
  void UpdateRunning();

  Object* object = nullptr;
  const ComponentType* type = nullptr;
  uint64_t creationNumber = 0;
  bool enabled = true, created = false, running = false, started = false, hasRoutines = false;
};
