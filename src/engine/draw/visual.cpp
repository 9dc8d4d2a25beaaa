/*
 * Keeps the stage's list of visuals sorted by order and creation number, and works out where a
 * visual lies in the world and whether a running camera sees it. OnCreate must give the number
 * before OnEnable sorts by it. Headless worlds never enter the list.
 */
#include "engine/draw/visual.h"

#include <algorithm>

#include "engine/draw/camera.h"
#include "engine/draw/stage.h"
#include "engine/fields.h"
#include "engine/world.h"

Affine WorldPlace(const Object& object) {
  Affine local =
      Affine::Place(object.LocalPosition().XY(), object.LocalRotation(), object.LocalScale().XY());
  return object.Parent() ? WorldPlace(*object.Parent()) * local : local;
}

void Visual::Fields(FieldVisitor& field) {
  field("order", order);
  field("tint", tint);
  field("upright", isUpright);
}

void Visual::OnCreate() { number = ++Stage::Get().lastNumber; }

void Visual::OnEnable() {
  if (GetWorld().headless) return;
  auto& visuals = Stage::Get().visuals;
  auto place = std::upper_bound(visuals.begin(), visuals.end(), this,
                                [](Visual* a, Visual* b) { return a->DrawsBefore(*b); });
  visuals.insert(place, this);
}

void Visual::OnDisable() {
  auto& visuals = Stage::Get().visuals;
  auto place = std::lower_bound(visuals.begin(), visuals.end(), this,
                                [](Visual* a, Visual* b) { return a->DrawsBefore(*b); });
  // Numbers differ, so the search lands on this visual if it is listed at all; if not, nothing is
  // erased.
  if (place != visuals.end() && *place == this) visuals.erase(place);
}

void Visual::SetOrder(int value) {
  if (order == value) return;
  // It must leave the list under its old order, by which the search finds it. The qualified calls
  // pass by overrides in derived classes, so only the place in the list changes.
  if (IsRunning()) Visual::OnDisable();
  order = value;
  if (IsRunning()) Visual::OnEnable();
}

Bounds Visual::WorldBounds() const {
  Rect box = ToWorld().BoxAround(LocalBox());
  Bounds bounds = Bounds::Between(box.Min(), box.Max());
  bounds.center.z = GetObject().Position().z;
  return bounds;
}

bool Visual::IsVisible() const {
  if (!IsRunning() || GetWorld().headless) return false;
  Rect box = ToWorld().BoxAround(LocalBox());
  bool seen = false;
  GetWorld().ForEach<Camera>([&](Camera& camera) {
    seen = seen || (camera.IsRunning() && !camera.drawsNothing && camera.View().Overlaps(box));
  });
  return seen;
}
