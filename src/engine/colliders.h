#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/component.h"
#include "engine/vector.h"

// A shape on an object, to be clicked, found and measured; nothing ever collides. Every answer
// follows the object's placement of this moment, on inactive objects too. Touching counts.
class Collider : public Component {
 public:
  bool isTrigger = false;
  Vec2 offset;

  void Fields(FieldVisitor& field) override;
  virtual Bounds WorldBounds() const = 0;
  bool Touches(Vec2 center, float radius) const;
  bool Contains(Vec2 point) const { return Touches(point, 0); }

 protected:
  virtual bool ShapeTouches(Vec2 center, float radius) const = 0;
  Vec2 ToWorld(Vec2 local) const;
  float ToWorld(float length) const;     // an uneven scale counts with its larger side
  Bounds AtHeight(Bounds bounds) const;  // of the object
};

class BoxCollider : public Collider {
 public:
  Vec2 size{1, 1};

  void Fields(FieldVisitor& field) override;
  Bounds WorldBounds() const override;

 private:
  bool ShapeTouches(Vec2 center, float radius) const override;
  std::array<Vec2, 4> Corners() const;
};

class CircleCollider : public Collider {
 public:
  float radius = 0.5f;

  void Fields(FieldVisitor& field) override;
  Bounds WorldBounds() const override;

 private:
  bool ShapeTouches(Vec2 center, float radius) const override;
};

// A row of points; from three points on it is closed and has an inside.
class PolylineCollider : public Collider {
 public:
  std::vector<Vec2> points;

  void Fields(FieldVisitor& field) override;
  Bounds WorldBounds() const override;
  void GetWorldPoints(std::vector<Vec2>& world) const;

 private:
  bool ShapeTouches(Vec2 center, float radius) const override;
};

// Queries look at enabled colliders on active objects, in the order of their creation. `layers` has
// one bit for each layer: LayerMask(object.layer) | LayerMask(other).
constexpr uint32_t AllLayers = ~0u;
constexpr uint32_t LayerMask(int layer) { return layer < 0 ? 0 : 1u << layer; }

Collider* FindColliderAt(Vec2 point, uint32_t layers = AllLayers);
Collider* FindCollider(Vec2 center, float radius, uint32_t layers = AllLayers);
// Fills `found` as far as it reaches and returns how many it got.
size_t FindColliders(Vec2 center, float radius, std::span<Collider*> found,
                     uint32_t layers = AllLayers);
