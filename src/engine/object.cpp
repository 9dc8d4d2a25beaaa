/*
 * Keeps the object tree, the places of objects in it and their components. Each object stores its
 * place relative to its parent, and world values are worked out by walking up the parents at every
 * call. Changes of parent or of the active flag go through RefreshActive, which leaves the
 * consequences to the world.
 */
#include "engine/object.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numbers>

#include "engine/text.h"
#include "engine/world.h"

namespace {
std::atomic<uint32_t> lastId = 0, queryCount = 0;

// Turns about the z axis, counterclockwise for positive degrees: (1,0) by 90 becomes (0,1), apart
// from rounding.
Vec3 Turned(Vec3 v, float degrees) {
  if (degrees == 0) return v;
  const float angle = degrees * std::numbers::pi_v<float> / 180, c = std::cos(angle),
              s = std::sin(angle);
  return {v.x * c - v.y * s, v.x * s + v.y * c, v.z};
}
Vec3 Scaled(Vec3 v, Vec3 scale) { return {v.x * scale.x, v.y * scale.y, v.z * scale.z}; }
Vec3 Unscaled(Vec3 v, Vec3 scale) {  // a scale of zero hides things and has no way back
  return {scale.x ? v.x / scale.x : 0, scale.y ? v.y / scale.y : 0, scale.z ? v.z / scale.z : 0};
}
}  // namespace

uint32_t NextQueryNumber() { return queryCount++; }

Object::Object(World& world, std::string name)
    : name(std::move(name)), id(++lastId), world(world) {}
Object::~Object() = default;

// An object without a parent is listed among the world's roots, so moving and ordering work the
// same way for both.
std::vector<Object*>& Object::Siblings() const { return parent ? parent->children : world.roots; }

void Object::SetParent(Object* next, bool keepWorldPlace) {
  if (next == parent) return;
  // The world place has to be read while the old parent still counts.
  const Vec3 position = Position(), scale = Scale();
  const float rotation = Rotation();
  std::erase(Siblings(), this);
  if (parent) parent->childrenChanged();
  parent = next;
  Siblings().push_back(this);
  if (keepWorldPlace) {
    SetPosition(position);
    // The world angle is the sum of the local ones, so the new parent's share is taken off.
    localRotation = rotation - (parent ? parent->Rotation() : 0);
    localScale = parent ? Unscaled(scale, parent->Scale()) : scale;
  }
  if (parent) parent->childrenChanged();
  // The new parent may differ from the old one in being active.
  RefreshActive();
}

size_t Object::SiblingIndex() const {
  auto& siblings = Siblings();
  return size_t(std::find(siblings.begin(), siblings.end(), this) - siblings.begin());
}

void Object::SetSiblingIndex(size_t index) {
  auto& siblings = Siblings();
  // The index is the place after the move, cut to the last one. In A, B, C, moving A to 1 removes
  // it first and inserts it into B, C, giving B, A, C.
  const size_t now = SiblingIndex(), next = std::min(index, siblings.size() - 1);
  if (next == now) return;
  siblings.erase(siblings.begin() + ptrdiff_t(now));
  siblings.insert(siblings.begin() + ptrdiff_t(next), this);
  if (parent) parent->childrenChanged();
}

void Object::SetActive(bool value) {
  if (active == value) return;
  active = value;
  RefreshActive();
}

void Object::RefreshActive() {
  Object* self = this;
  world.Activate({&self, 1});
}

Component& Object::Add(const ComponentType& type) {
  Component& component = *components.emplace_back(type.make());
  // Both links are set before Register and Create, so the component can already reach its object
  // there.
  component.object = this;
  component.type = &type;
  answers.clear();
  // Components of a template are only stored, never registered or created here.
  if (isTemplate) return component;
  world.Register(component);
  if (!activeInHierarchy) return component;
  component.Create();
  component.UpdateRunning();
  return component;
}

Vec3 Object::ToWorld(Vec3 local) const {
  // The order is scale, turn, shift. With scale 2, rotation 90 and position (10,0), the local
  // point (1,0) becomes (2,0), (0,2) and finally (10,2). ToLocal undoes the steps backwards,
  // starting from the outermost parent.
  Vec3 at = localPosition + Turned(Scaled(local, localScale), localRotation);
  return parent ? parent->ToWorld(at) : at;
}
Vec3 Object::ToLocal(Vec3 at) const {
  if (parent) at = parent->ToLocal(at);
  return Unscaled(Turned(at - localPosition, -localRotation), localScale);
}
void Object::SetPosition(Vec3 position) {
  localPosition = parent ? parent->ToLocal(position) : position;
}
float Object::Rotation() const { return localRotation + (parent ? parent->Rotation() : 0); }
Vec3 Object::Scale() const { return parent ? Scaled(localScale, parent->Scale()) : localScale; }

Object* Object::Child(std::string_view path) const {
  const auto slash = path.find('/');
  const auto first = path.substr(0, slash);
  for (Object* child : children) {
    if (child->name != first) continue;
    // The first child with a matching name decides: if the rest of the path is not below it, a
    // later sibling of the same name is not tried.
    return slash == path.npos ? child : child->Child(path.substr(slash + 1));
  }
  return nullptr;
}

// Searches depth first: everything below one child comes before the next child, so a deep match
// can win over a nearer one.
Object* Object::FindBelow(std::string_view wanted, bool includeRoot, bool ignoreCase) {
  if (includeRoot && (ignoreCase ? EqualsIgnoreCase(name, wanted) : name == wanted)) return this;
  for (Object* child : children)
    if (Object* found = child->FindBelow(wanted, true, ignoreCase)) return found;
  return nullptr;
}
