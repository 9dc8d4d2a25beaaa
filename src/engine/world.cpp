/*
 * A world owns its objects and components and drives them frame by frame. Step runs the hooks,
 * starts, updates, routines and late updates in a fixed order. Destroying has two stages: Destroy
 * marks things dead at once and queues them, and Release later calls OnDestroy and frees the
 * memory, so plain pointers in running loops stay valid. Register gives each component a rising
 * creation number, which settles ties in the step order and keeps the per-type lists sorted for
 * lookup. The Find methods walk the tree from the roots.
 */
#include "engine/world.h"

#include <algorithm>
#include <atomic>

#include "engine/routines.h"
#include "engine/text.h"
#include "engine/ui/rect_transform.h"

static std::atomic<size_t> worldSlotCount = 0;
size_t NextWorldSlot() { return worldSlotCount++; }
std::shared_ptr<void>& WorldSlot(size_t index) {
  auto& slots = World::Current().slots;
  // Grows to the number of slots handed out so far, not just to this index. Growth moves the
  // elements, so a reference from an earlier call may no longer hold.
  if (slots.size() <= index) slots.resize(worldSlotCount);
  return slots[index];
}

World::World(WorldSetup setup)
    : headless(setup.headless),
      arguments(std::move(setup.arguments)),
      settings(setup.settingsFile.empty() ? KeyValueStore() : KeyValueStore(setup.settingsFile)),
      routines(std::make_unique<Routines>()) {}

World::~World() {
  WorldScope scope(*this);
  // OnDestroy may create new objects, so this repeats until no root is left. The roots are copied
  // because Destroy takes each out of the list.
  do {
    for (auto all = roots; Object * root : all) Destroy(root);
    Release();
  } while (!roots.empty());
  // Templates without a parent are not among the roots, so the loop above doesn't reach them.
  for (auto& [name, object] : templates)
    if (object) ReleaseObject(*object);
  // Later ones may rely on earlier ones.
  for (auto slot = slots.rbegin(); slot != slots.rend(); ++slot) slot->reset();
}

void World::OnFrame(FrameStep step, std::function<void()> action) {
  frameSteps[int(step)].push_back(std::move(action));
}

void World::RunFrameStep(FrameStep step) {
  auto& actions = frameSteps[int(step)];
  for (size_t i = 0; i < actions.size(); ++i) actions[i]();
}

void World::Step(double seconds) {
  WorldScope scope(*this);
  time += deltaTime = seconds;
  ++frame;
  RunFrameStep(FrameStep::Receive);
  RunFrameStep(FrameStep::Input);
  RunStarts();
  RunSteps(updating, &ComponentType::startNumber, &Component::OnUpdate, "update");
  routines->RunDue(frame, time);
  for (size_t i = 0; i < delayedEnds.size(); ++i)
    if (delayedEnds[i].first <= time) Destroy(delayedEnds[i].second.Get());
  // Drops the entries whose object is gone, whether its time came or something else ended it
  // earlier.
  std::erase_if(delayedEnds, [](auto& end) { return !end.second; });
  RunFrameStep(FrameStep::Layout);
  RunSteps(lateUpdating, &ComponentType::lateNumber, &Component::OnLateUpdate, "late update");
  // Again, since late updates may have changed what the first pass laid out.
  RunFrameStep(FrameStep::Layout);
  RunFrameStep(FrameStep::Send);
  // Updates and routines are over, so nothing in those loops still points to what is freed here.
  Release();
  settings.Flush();
  RunFrameStep(FrameStep::Draw);
}

void World::Quit(int code) {
  // A later call can still set the code, though `quitting` is signalled once: Quit(0) and then
  // Quit(3) ends with 3.
  if (code) exitCode = code;
  if (std::exchange(quit, true)) return;
  WorldScope scope(*this);
  quitting();
}

// Start steps may create more, which start in the same frame.
void World::RunStarts() {
  while (!starting.empty()) {
    // Taking the batch out leaves `starting` free for what OnStart creates, which the next round
    // picks up.
    auto batch = std::exchange(starting, {});
    std::erase_if(batch, [](auto& c) { return !c || !c->running || c->started; });
    std::sort(batch.begin(), batch.end(), [](auto& a, auto& b) {
      return std::pair(a->type->startNumber, a->creationNumber) <
             std::pair(b->type->startNumber, b->creationNumber);
    });
    for (auto& component : batch) {
      // Checked again, as an earlier start in this batch may have stopped or destroyed this one.
      // `started` is set before the call, so a start that throws is not repeated.
      if (!component || !component->running || std::exchange(component->started, true)) continue;
      try {
        component->OnStart();
      } catch (...) {
        ReportException(component.Get(), "start");
      }
    }
  }
}

void World::StepList::Merge(int ComponentType::*number) {
  if (added.empty()) return;
  components.insert(components.end(), added.begin(), added.end());
  added.clear();
  // By the type's number, then by age: (2, 7) comes after (1, 50) and before (2, 9).
  std::sort(components.begin(), components.end(), [&](Component* a, Component* b) {
    return std::pair(a->type->*number, a->creationNumber) <
           std::pair(b->type->*number, b->creationNumber);
  });
}

void World::StepList::Remove(Component* component) {
  std::erase(components, component);
  std::erase(added, component);
}

void World::RunSteps(StepList& list, int ComponentType::*number, void (Component::*step)(),
                     const char* name) {
  list.Merge(number);  // what is created from here on waits for the next frame
  for (Component* component : list.components) {
    // The list itself doesn't change during the loop: Register writes to `added`, and removal
    // waits for Release. Components destroyed meanwhile are therefore still in it and must be
    // skipped.
    if (!component->running || !component->started || !component->IsAlive()) continue;
    try {
      (component->*step)();
    } catch (...) {
      ReportException(component, name);
    }
  }
}

Object& World::MakeObject(std::string name, Object* parent, bool isTemplate) {
  auto* object = new Object(*this, std::move(name));
  object->parent = parent;
  object->isTemplate = isTemplate;
  // A template without a parent is left out of the roots, so no search or walk from there finds
  // it.
  if (parent || !isTemplate) object->Siblings().push_back(object);
  return *object;
}

Object& World::Create(std::string name, Object* parent) {
  Object& object = MakeObject(std::move(name), parent, false);
  object.activeInHierarchy = !parent || parent->activeInHierarchy;
  if (parent) parent->childrenChanged();
  return object;
}

// The list is kept, so that effects from a pool come and go without new memory.
void World::Activate(std::span<Object* const> objects) {
  const size_t first = activating.size();  // a component may activate others meanwhile
  // Collects the components of objects whose state really changes. Where it stays the same,
  // nothing below can change either, so the walk stops. The flag is set before the children are
  // visited, since they read it from their parent.
  auto refresh = [&](auto& self, Object& object) -> void {
    const bool now =
        !object.isTemplate && object.active && (!object.parent || object.parent->activeInHierarchy);
    if (now == object.activeInHierarchy) return;
    object.activeInHierarchy = now;
    for (auto& component : object.components) activating.push_back(*component);
    for (Object* child : object.children) self(self, *child);
  };
  for (Object* object : objects) refresh(refresh, *object);
  const size_t end = activating.size();
  // All components are created before any is set running in the second loop. Calls made from here
  // may activate more: a nested call that begins at entry 5 appends from there and cuts back to 5,
  // so this call's entries 0 to 4 survive. Indices are used because the list may move as it grows.
  for (size_t i = first; i < end; ++i) {
    Component* component = activating[i].Get();
    if (component && component->object->activeInHierarchy) component->Create();
  }
  for (size_t i = first; i < end; ++i)
    if (Component* component = activating[i].Get()) component->UpdateRunning();
  activating.resize(first);
}

// Only marks the subtree; the memory stays until Release.
void World::MakeDead(Object& object) {
  for (auto& component : object.components) component->EndLife();
  object.EndLife();
  for (Object* child : object.children) MakeDead(*child);
}

void World::Destroy(Object* object) {
  if (!object || !object->IsAlive()) return;
  Object* parent = object->parent;
  std::erase(object->Siblings(), object);
  MakeDead(*object);
  // Only the top of the subtree is queued, as ReleaseObject goes down to the children. A child
  // destroyed earlier has already left its parent's list and has an entry of its own, so nothing
  // is freed twice.
  dying.push_back(object);
  if (parent) parent->childrenChanged();
}

void World::Destroy(Component* component) {
  if (!component || !component->IsAlive()) return;
  component->EndLife();
  component->object->answers.clear();
  dyingComponents.push_back(component);
}

void World::DestroyAfter(Object& object, double seconds) {
  // Counted in the world's own time; the object ends in the first Step that reaches it.
  delayedEnds.emplace_back(time + seconds, object);
}

void World::Release() {
  // OnDestroy may destroy more, which lands in the emptied lists and is taken in the next round.
  // Components go first: their object must still exist, and once erased from it they are not
  // released again with it.
  while (!dying.empty() || !dyingComponents.empty()) {
    for (Component* component : std::exchange(dyingComponents, {})) {
      ReleaseComponent(*component);
      std::erase_if(component->object->components, [&](auto& c) { return c.get() == component; });
    }
    for (Object* object : std::exchange(dying, {})) ReleaseObject(*object);
  }
}

void World::ReleaseObject(Object& object) {
  if (!object.isTemplate)
    for (size_t i = 0; i < object.components.size(); ++i) ReleaseComponent(*object.components[i]);
  // Children go after the components of their parent and before the parent itself, so its memory
  // is still there during their OnDestroy.
  for (size_t i = 0; i < object.children.size(); ++i) ReleaseObject(*object.children[i]);
  delete &object;
}

void World::ReleaseComponent(Component& component) {
  if (component.hasRoutines) routines->StopAllOf(component);
  component.SetEnabled(false);
  try {
    // OnDestroy answers only a component that was created, and runs once. An exception is caught
    // so that the removals below still happen; otherwise the lists would keep pointers to freed
    // memory.
    if (std::exchange(component.created, false)) component.OnDestroy();
  } catch (...) {
    ReportException(&component, "destroy");
  }
  if (component.type->updates) updating.Remove(&component);
  if (component.type->lateUpdates) lateUpdating.Remove(&component);
  for (TypeList* list : listsByType[component.type->index].lists) {
    auto& entries = list->entries;
    // Binary search relies on the entries being sorted by creation number. The component must be
    // in the list, because erasing the end is not allowed.
    auto found = std::lower_bound(entries.begin(), entries.end(), component.creationNumber,
                                  [](const Entry& entry, uint64_t number) {
                                    return entry.component->creationNumber < number;
                                  });
    entries.erase(found);
  }
}

void World::Register(Component& component) {
  component.creationNumber = ++lastCreation;
  const ComponentType& type = *component.type;
  if (type.updates) updating.added.push_back(&component);
  if (type.lateUpdates) lateUpdating.added.push_back(&component);
  if (listsByType.size() <= type.index) listsByType.resize(type.index + 1);
  auto& membership = listsByType[type.index];
  // Which lists a type belongs to is found by trying every cast on one component, then remembered
  // until MakeList adds a list.
  if (!membership.known) {
    membership.lists.clear();
    for (auto& list : typeLists)
      if (list.cast(&component)) membership.lists.push_back(&list);
    membership.known = true;
  }
  // The new number is the highest yet, so appending keeps each list sorted.
  for (TypeList* list : membership.lists)
    list->entries.push_back({&component, list->cast(&component)});
}

World::TypeList& World::MakeList(uint32_t query, void* (*cast)(Component*)) {
  TypeList& list = typeLists.emplace_back(TypeList{cast, {}});
  if (listByQuery.size() <= query) listByQuery.resize(query + 1);
  listByQuery[query] = &list;
  // Each type works out its lists again at its next Register. Until then, components already alive
  // depend on the entries that `collect` adds below.
  for (auto& membership : listsByType) membership.known = false;
  auto collect = [&](auto& self, Object& object) -> void {
    for (auto& component : object.components)
      if (void* match = cast(component.get())) {
        list.entries.push_back({component.get(), match});
        auto& lists = listsByType[component->type->index].lists;
        if (std::find(lists.begin(), lists.end(), &list) == lists.end()) lists.push_back(&list);
      }
    for (Object* child : object.children) self(self, *child);
  };
  for (Object* root : roots) collect(collect, *root);
  // Destroyed objects have left the roots, but ReleaseComponent will still look for their
  // components in this list.
  for (Object* object : dying) collect(collect, *object);
  // The walk goes by the tree, not by age, so the order has to be made here.
  std::sort(list.entries.begin(), list.entries.end(), [](const Entry& a, const Entry& b) {
    return a.component->creationNumber < b.component->creationNumber;
  });
  return list;
}

// The first answer that the objects, depth first, give.
static Object* FirstAnswer(const std::vector<Object*>& objects, auto&& ask) {
  // An object is asked before its children, and they before its next sibling; null means go on.
  for (Object* object : objects) {
    if (Object* answer = ask(*object)) return answer;
    if (Object* answer = FirstAnswer(object->Children(), ask)) return answer;
  }
  return nullptr;
}

Object* World::FindActive(std::string_view name) {
  // The whole name comes first, so an object with a slash in its own name can be found.
  if (Object* found = FirstAnswer(roots, [&](Object& object) {
        return object.IsActive() && object.name == name ? &object : nullptr;
      }))
    return found;
  const auto slash = name.find('/');
  if (slash == name.npos) return nullptr;
  return FirstAnswer(roots, [&](Object& object) {
    // "Panel/Title/Text" is split at the first slash: find "Panel", then ask it for "Title/Text".
    // If one "Panel" has no such child, the search goes on to the next.
    Object* end =
        object.name == name.substr(0, slash) ? object.Child(name.substr(slash + 1)) : nullptr;
    return end && end->IsActive() ? end : nullptr;
  });
}

Object* World::FindAny(std::string_view name, bool ignoreCase) {
  return FirstAnswer(roots, [&](Object& object) {
    return (ignoreCase ? EqualsIgnoreCase(object.name, name) : object.name == name) ? &object
                                                                                    : nullptr;
  });
}

Object* World::FindInScene(std::string_view name) {
  if (Object* found = FindActive(name)) return found;
  // Inactive objects count only as a second choice, and only those with a RectTransform.
  return FirstAnswer(roots, [&](Object& object) {
    return object.name == name && object.Get<RectTransform>() ? &object : nullptr;
  });
}

int World::LayerNamed(std::string_view name) const {
  auto found = std::find(layers.begin(), layers.end(), name);
  // -1 means that no layer has the name; among equal names the first wins.
  return found == layers.end() ? -1 : int(found - layers.begin());
}
