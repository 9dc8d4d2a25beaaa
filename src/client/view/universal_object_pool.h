#pragma once
#include <functional>
#include <unordered_map>
#include <vector>

#include "engine/world.h"

class IUniversalPoolable {
 public:
  virtual void OnAcquireFromPool() {}
  virtual void OnReleaseToPool() {}

 protected:
  ~IUniversalPoolable() = default;
};

// Keeps short-lived effects for their next use, so that steady fire creates no objects.
class UniversalObjectPool {
 public:
  // An active object with a T. Without a factory, a new one has nothing else.
  template <class T>
  static T& Acquire(const std::function<T&()>& factory = {}) {
    const std::string& type = ComponentType::Of<T>().name;
    T* found = static_cast<T*>(Take(type));
    if (!found) found = factory ? &factory() : &World::Current().Create(type).template Add<T>();
    if (auto* poolable = dynamic_cast<IUniversalPoolable*>(found)) poolable->OnAcquireFromPool();
    return *found;
  }
  static void Release(Component& component);

 private:
  static Component* Take(const std::string& type);

  Ref<Object> root;
  std::unordered_map<std::string, std::vector<Ref<Component>>> byType;
  static const PerWorld<UniversalObjectPool> pool;
};
