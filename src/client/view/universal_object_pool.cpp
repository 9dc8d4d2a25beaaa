/*
 * Parks released components, inactive and grouped by class name, under one object that outlives
 * scene changes, and hands out the one parked last. A component must be released once per use, or
 * two users would share it.
 */
#include "client/view/universal_object_pool.h"

const PerWorld<UniversalObjectPool> UniversalObjectPool::pool;

void UniversalObjectPool::Release(Component& component) {
  if (auto* poolable = dynamic_cast<IUniversalPoolable*>(&component)) poolable->OnReleaseToPool();
  if (!pool->root) {
    Object& root = World::Current().Create("UniversalObjectPool");
    root.survivesSceneChange = true;
    pool->root = root;
  }
  component.GetObject().SetParent(pool->root.Get());
  component.GetObject().SetActive(false);
  pool->byType[component.ClassName()].push_back(component);
}

Component* UniversalObjectPool::Take(const std::string& type) {
  auto& waiting = pool->byType[type];
  while (!waiting.empty()) {
    const Ref<Component> last = waiting.back();
    waiting.pop_back();
    // An empty reference is dropped and the next one tried.
    if (!last) continue;
    last->GetObject().SetParent(nullptr);
    last->GetObject().SetActive(true);
    return last.Get();
  }
  return nullptr;
}
