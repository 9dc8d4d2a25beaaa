/*
 * Checks where colliders lie, what they touch and which of them a search finds. The fixture's
 * parent and child put a turn, a stretch and a shift between local and world coordinates, so a
 * collider that left out one of them would miss the expected numbers. The searches run on objects
 * of their own at the origin, told apart by layer, state and order of creation.
 */
#include "engine/colliders.h"

#include <gtest/gtest.h>

#include "engine/world.h"

// A turned, stretched parent: its child at (2, 0) stands at (10, 4), a quarter turn to the left and
// twice as large.
struct Colliders : testing::Test {
  World world;
  WorldScope scope{world};
  Object& parent = world.Create("Parent");
  Object& child = world.Create("Child", &parent);

  Colliders() {
    parent.SetPosition({10, 0, 3});
    parent.SetLocalRotation(90);
    parent.SetLocalScale({2, 2, 1});
    child.SetLocalPosition({2, 0});
  }
};

TEST_F(Colliders, FollowTheirObjectEvenWhileItIsInactive) {
  auto& box = child.Add<BoxCollider>();
  box.size = {3, 1};
  auto& circle = child.Add<CircleCollider>();
  circle.offset = {1, 0};
  auto& line = child.Add<PolylineCollider>();
  line.points = {{0, 0}, {1, 0}, {0, 1}};
  parent.SetActive(false);

  auto expectBounds = [](const Collider& collider, Vec3 center, Vec3 halfSize) {
    Bounds bounds = collider.WorldBounds();
    EXPECT_LT((bounds.center - center).Length(), 1e-4f) << collider.ClassName();
    EXPECT_LT((bounds.halfSize - halfSize).Length(), 1e-4f) << collider.ClassName();
  };
  // The box of 3 x 1 is doubled to 6 x 2 and then turned, so it reaches 1 to each side and 3 up
  // and down.
  expectBounds(box, {10, 4, 3}, {1, 3});
  // The offset (1, 0) becomes two units upwards, from (10, 4) to (10, 6).
  expectBounds(circle, {10, 6, 3}, {1, 1});
  // The points land on (10, 4), (10, 6) and (8, 4), whose bounds have their middle at (9, 5).
  expectBounds(line, {9, 5, 3}, {1, 1});
  parent.SetPosition({0, 0, 3});
  expectBounds(box, {0, 4, 3}, {1, 3});
}

TEST_F(Colliders, TouchWhatReachesThem) {
  auto& box = child.Add<BoxCollider>();
  box.size = {3, 1};  // from (9, 1) to (11, 7)
  auto& line = world.Create("Line").Add<PolylineCollider>();
  line.points = {{0, 0}, {4, 0}};
  auto& island = world.Create("Island").Add<PolylineCollider>();
  // The first point isn't repeated at the end, yet the side from (0, 4) back to (0, 0) counts: the
  // case at (-1, 2) with radius 1 touches nothing else.
  island.points = {{0, 0}, {4, 0}, {4, 4}, {0, 4}};
  struct {
    const Collider& collider;
    Vec2 center;
    float radius;
    bool touches;
  } cases[] = {
      {box, {10, 6.9f}, 0, true},    {box, {10, 7.1f}, 0, false}, {box, {12, 4}, 1.01f, true},
      {box, {12, 8}, 1.3f, false},   {line, {2, 1}, 1, true},     {line, {2, 1}, 0.9f, false},
      {island, {2, 2}, 0, true},     {island, {0, 2}, 0, true},   {island, {-1, 2}, 1, true},
      {island, {5, 5}, 1.4f, false},
  };
  // A distance equal to the radius touches. Corners are measured diagonally: from (12, 8) to the
  // box corner (11, 7) it is 1.414, more than 1.3, and likewise from (5, 5) to the island's corner
  // (4, 4), more than 1.4.
  for (auto& c : cases)
    EXPECT_EQ(c.collider.Touches(c.center, c.radius), c.touches)
        << c.collider.GetObject().name << " at " << c.center.x << ", " << c.center.y;

  // With no extent left, the box doesn't contain even its own position.
  parent.SetLocalScale({});
  EXPECT_FALSE(box.Contains(box.GetObject().Position().XY()));
}

TEST_F(Colliders, AreFoundInTheOrderOfTheirCreation) {
  world.layers.push_back("NPC");
  auto make = [&](const char* name, int layer) -> Collider& {
    Object& object = world.Create(name);
    object.layer = layer;
    return object.Add<CircleCollider>();
  };
  const int npc = world.LayerNamed("NPC");
  auto &first = make("a", 0), &second = make("b", npc), &third = make("c", npc);
  make("disabled", npc).SetEnabled(false);
  make("inactive", npc).GetObject().SetActive(false);

  Collider* found[8];
  // Five circles lie here, but the disabled one and the one on the inactive object don't count.
  EXPECT_EQ(FindColliders({}, 1, found), 3u);
  EXPECT_EQ(found[0], &first);
  // The span has room for one entry, which limits both what is written and the count returned.
  EXPECT_EQ(FindColliders({}, 1, {found, 1}, LayerMask(npc)), 1u);
  EXPECT_EQ(found[0], &second);

  world.Destroy(&second.GetObject());
  // The destroyed collider is gone at once, without a step of the world. The point 0.5 from the
  // centre is still on the circle, 0.6 is outside.
  EXPECT_EQ(FindColliderAt({0.5f, 0}, LayerMask(npc)), &third);
  EXPECT_EQ(FindColliderAt({0.6f, 0}), nullptr);
  // An unknown layer name matches nothing, rather than everything.
  EXPECT_EQ(FindColliderAt({}, LayerMask(world.LayerNamed("no such layer"))), nullptr);
}
