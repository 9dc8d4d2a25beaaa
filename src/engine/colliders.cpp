/*
 * Tests shapes against circles and measures the boxes around them. No world coordinates are
 * cached: each answer takes the local points through the object's present placement and leaves the
 * rest to the geometry functions. The searches walk through the current world's colliders one by
 * one, and a point is searched for as a circle of radius 0.
 */
#include "engine/colliders.h"

#include <algorithm>
#include <cmath>

#include "engine/fields.h"
#include "engine/geometry.h"
#include "engine/world.h"

static const Registered<BoxCollider> box;
static const Registered<CircleCollider> circle;
static const Registered<PolylineCollider> polyline;

void Collider::Fields(FieldVisitor& field) {
  field("isTrigger", isTrigger);
  field("offset", offset);
}

bool Collider::Touches(Vec2 center, float radius) const {
  // A shape scaled to zero shrinks to a point, which a circle could still touch, so that case is
  // excluded here for all kinds of shapes.
  return ShapeTouches(center, radius) && GetObject().Scale() != Vec3();  // which hides an object
}

// The offset is added before the object's placement is applied, so it is scaled and turned
// together with the shape.
Vec2 Collider::ToWorld(Vec2 local) const { return GetObject().ToWorld(Vec3(local + offset)).XY(); }

float Collider::ToWorld(float length) const {
  Vec3 scale = GetObject().Scale();
  // The sign is dropped because a mirrored object has a negative scale: a length of 2 at scale
  // (-3, 1) becomes 6.
  return length * std::max(std::abs(scale.x), std::abs(scale.y));
}

Bounds Collider::AtHeight(Bounds bounds) const {
  // Shapes are worked out flat, so the height has to come from the object.
  bounds.center.z = GetObject().Position().z;
  return bounds;
}

void BoxCollider::Fields(FieldVisitor& field) {
  Collider::Fields(field);
  field("size", size);
}

std::array<Vec2, 4> BoxCollider::Corners() const {
  float x = size.x / 2, y = size.y / 2;
  // The corners go round the box in order, as the edges of a polygon must, and each is transformed
  // by itself, so a turned box stays exact.
  return {ToWorld({-x, -y}), ToWorld({x, -y}), ToWorld({x, y}), ToWorld({-x, y})};
}

Bounds BoxCollider::WorldBounds() const { return AtHeight(BoundsOf(Corners())); }

bool BoxCollider::ShapeTouches(Vec2 center, float radius) const {
  // Half the diagonal is the radius of a circle around the whole box: a size of 6 by 8 gives 5. A
  // miss of that circle is a sure miss of the box; only a hit needs the corners.
  const float reach = ToWorld(size.Length() / 2);  // spares most boxes the exact answer
  return CircleTouchesCircle(center, radius, ToWorld(Vec2()), reach) &&
         CircleTouchesPolygon(center, radius, Corners());
}

void CircleCollider::Fields(FieldVisitor& field) {
  Collider::Fields(field);
  field("radius", radius);
}

Bounds CircleCollider::WorldBounds() const {
  float reach = ToWorld(radius);
  return AtHeight({Vec3(ToWorld(Vec2())), {reach, reach}});
}

bool CircleCollider::ShapeTouches(Vec2 center, float reach) const {
  return CircleTouchesCircle(center, reach, ToWorld(Vec2()), ToWorld(radius));
}

void PolylineCollider::Fields(FieldVisitor& field) {
  Collider::Fields(field);
  field("points", points);
}

void PolylineCollider::GetWorldPoints(std::vector<Vec2>& world) const {
  world.clear();
  for (Vec2 point : points) world.push_back(ToWorld(point));
}

static std::vector<Vec2>& Scratch() {
  // One buffer for each thread spares an allocation at every test. The next use overwrites it, so
  // its content must not be kept beyond the current question.
  static thread_local std::vector<Vec2> points;
  return points;
}

Bounds PolylineCollider::WorldBounds() const {
  auto& world = Scratch();
  GetWorldPoints(world);
  return AtHeight(BoundsOf(world));
}

bool PolylineCollider::ShapeTouches(Vec2 center, float radius) const {
  auto& world = Scratch();
  GetWorldPoints(world);
  // Fewer than three points enclose no area, so only nearness to the line can count.
  return world.size() < 3 ? CircleTouchesLine(center, radius, world)
                          : CircleTouchesPolygon(center, radius, world);
}

size_t FindColliders(Vec2 center, float radius, std::span<Collider*> found, uint32_t layers) {
  size_t count = 0;
  World::Current().ForEach<Collider>([&](Collider& collider) {
    // Once the span is full, the walk goes on but takes nothing more. The shape is tested last,
    // after the cheaper conditions.
    if (count < found.size() && (layers & LayerMask(collider.GetObject().layer)) &&
        collider.IsEnabled() && collider.Touches(center, radius))
      found[count++] = &collider;
  });
  return count;
}

Collider* FindCollider(Vec2 center, float radius, uint32_t layers) {
  Collider* first = nullptr;
  // A span of one keeps the first match in the order of the walk, which need not be the nearest;
  // without a match the pointer stays null.
  FindColliders(center, radius, {&first, 1}, layers);
  return first;
}

Collider* FindColliderAt(Vec2 point, uint32_t layers) { return FindCollider(point, 0, layers); }
