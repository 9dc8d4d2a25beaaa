#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/component.h"
#include "engine/signal.h"
#include "engine/vector.h"

uint32_t NextQueryNumber();
template <class T>
uint32_t QueryNumber() {
  static const uint32_t number = NextQueryNumber();
  return number;
}

// A thing in a world: a name, a place among other objects and in space, and components that give it
// behaviour. World::Create makes one, World::Destroy ends it.
class Object : public Referable {
 public:
  ~Object();

  std::string name;
  const uint32_t id;  // unique for life
  int layer = 0;
  bool survivesSceneChange = false;
  std::string templateName;  // for the root of a template and its copies; empty for others
  Signal<> childrenChanged;

  World& GetWorld() const { return world; }

  Object* Parent() const { return parent; }
  const std::vector<Object*>& Children() const { return children; }
  void SetParent(Object* parent, bool keepWorldPlace = true);
  size_t SiblingIndex() const;
  void SetSiblingIndex(size_t index);  // beyond the end means last, which is drawn on top

  bool IsActive() const { return activeInHierarchy; }
  bool IsActiveSelf() const { return active; }
  void SetActive(bool value);

  Vec3 Position() const { return parent ? ToWorld(Vec3()) : localPosition; }
  void SetPosition(Vec3 position);
  const Vec3& LocalPosition() const { return localPosition; }
  void SetLocalPosition(Vec3 position) { localPosition = position; }
  float Rotation() const;  // degrees about z, counter-clockwise
  float LocalRotation() const { return localRotation; }
  void SetLocalRotation(float degrees) { localRotation = degrees; }
  Vec3 Scale() const;
  const Vec3& LocalScale() const { return localScale; }
  void SetLocalScale(Vec3 scale) { localScale = scale; }
  Vec3 ToWorld(Vec3 local) const;
  Vec3 ToLocal(Vec3 world) const;

  template <class T>
  T& Add() {
    return static_cast<T&>(Add(ComponentType::Of<T>()));
  }
  Component& Add(const ComponentType& type);
  const std::vector<std::unique_ptr<Component>>& Components() const { return components; }

  // The first component of that type or one derived from it, enabled or not.
  template <class T>
  T* Get() const;
  template <class T>
  T& GetOrAdd() {
    T* found = Get<T>();
    return found ? *found : Add<T>();
  }
  template <class T>
  T* GetAbove() const;  // here, else on the nearest ancestor
  template <class T>
  T* GetBelow(bool inactiveToo = false) const;  // here, else depth first below
  template <class T>
  std::vector<T*> GetAllBelow(bool inactiveToo = false) const;

  // A direct child, or "a/b/c" down a path of direct children. Inactive ones too.
  Object* Child(std::string_view path) const;
  Object* FindBelow(std::string_view name, bool includeRoot = false, bool ignoreCase = false);

 private:
  friend class Component;
  friend class SceneReader;
  friend class World;
  Object(World& world, std::string name);

  void RefreshActive();
  std::vector<Object*>& Siblings() const;
  template <class T>
  void CollectBelow(std::vector<T*>& found, bool inactiveToo) const;

  World& world;
  Object* parent = nullptr;
  std::vector<Object*> children;
  std::vector<std::unique_ptr<Component>> components;
  mutable std::vector<std::pair<uint32_t, void*>> answers;  // of Get, by query number
  Vec3 localPosition, localScale{1, 1, 1};
  float localRotation = 0;
  bool active = true, activeInHierarchy = false, isTemplate = false;
};

template <class T>
T* Object::Get() const {
  const uint32_t query = QueryNumber<T>();
  for (auto& [asked, answer] : answers)
    if (asked == query) return static_cast<T*>(answer);
  T* found = nullptr;
  for (size_t i = 0; i < components.size() && !found; ++i)
    if (components[i]->IsAlive()) found = dynamic_cast<T*>(components[i].get());
  answers.emplace_back(query, found);
  return found;
}

template <class T>
T* Object::GetAbove() const {
  for (const Object* at = this; at; at = at->parent)
    if (T* found = at->Get<T>()) return found;
  return nullptr;
}

template <class T>
T* Object::GetBelow(bool inactiveToo) const {
  if (!inactiveToo && !activeInHierarchy) return nullptr;
  if (T* found = Get<T>()) return found;
  for (Object* child : children)
    if (T* found = child->GetBelow<T>(inactiveToo)) return found;
  return nullptr;
}

template <class T>
void Object::CollectBelow(std::vector<T*>& found, bool inactiveToo) const {
  if (!inactiveToo && !activeInHierarchy) return;
  for (auto& component : components)
    if (component->IsAlive())
      if (T* match = dynamic_cast<T*>(component.get())) found.push_back(match);
  for (Object* child : children) child->CollectBelow(found, inactiveToo);
}

template <class T>
std::vector<T*> Object::GetAllBelow(bool inactiveToo) const {
  std::vector<T*> found;
  CollectBelow(found, inactiveToo);
  return found;
}

template <class T>
T* Component::Get() const {
  return object->Get<T>();
}
