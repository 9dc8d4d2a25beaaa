/*
 * Drives a World by hand, with fixed time steps, and checks the order of component steps, lookups,
 * references, signals, routines, placement and the handling of exceptions. Diary components append
 * to one string per world, and Read empties it, so an expectation covers what happened since the
 * last Read. Worker does the same job for routines: its Guard locals count the routine frames that
 * are still alive.
 */
#include "engine/world.h"

#include <gtest/gtest.h>

#include "engine/log.h"

namespace {

// Writes down which steps it gets.
struct Diary : Component {
  static inline PerWorld<std::string> lines;
  void Write(const char* step) { *lines += GetObject().name + "." + step + " "; }
  void OnCreate() override { Write("create"); }
  void OnEnable() override { Write("enable"); }
  void OnStart() override { Write("start"); }
  void OnUpdate() override { Write("update"); }
  void OnDisable() override { Write("disable"); }
  void OnDestroy() override { Write("destroy"); }
};
struct First : Diary {
  static constexpr int startNumber = -5;
};

std::string Read() { return std::exchange(*Diary::lines, {}); }

struct WorldTest : testing::Test {
  World world;
  // Declared after world, so it is destroyed first and the world is still there when the scope
  // ends.
  WorldScope scope{world};
};

TEST_F(WorldTest, StepsComeInOrder) {
  Object& parent = world.Create("p");
  // Under an inactive parent the child gets no step at all, not even create; its create and enable
  // wait until the parent is switched on.
  parent.SetActive(false);
  Object& child = world.Create("c", &parent);
  child.Add<Diary>();
  world.Create("q").Add<First>();
  world.Step(0.1);
  EXPECT_EQ(Read(), "q.create q.enable q.start q.update ");
  parent.SetActive(true);
  world.Step(0.1);
  // The child's Diary was added before q's First, yet q updates first; the startNumber of -5 is
  // what sets First apart from Diary.
  EXPECT_EQ(Read(), "c.create c.enable c.start q.update c.update ");
  parent.SetActive(false);
  parent.SetActive(true);
  // Switching off and on takes effect without a Step, and start does not come a second time.
  EXPECT_EQ(Read(), "c.disable c.enable ");
  world.Destroy(&parent);
  EXPECT_EQ(Read(), "");
  world.Step(0.1);
  // Destroy queues the farewell: the next Step updates the others, then runs disable and destroy
  // for c, which gets no more updates.
  EXPECT_EQ(Read(), "q.update c.disable c.destroy ");
}

TEST_F(WorldTest, WhatIsDestroyedIsGoneAtOnce) {
  Object& ship = world.Create("ship");
  Object& sail = world.Create("sail", &ship);
  Ref<Diary> diary = sail.Add<Diary>();
  EXPECT_EQ(world.FindFirst<Diary>(), diary.Get());
  world.Destroy(&ship);
  // The reference turns false at once, although OnDestroy waits for the next Step, and using it
  // throws instead of reaching a dying object.
  EXPECT_FALSE(diary);
  EXPECT_EQ(world.FindFirst<Diary>(), nullptr);
  EXPECT_EQ(world.FindAny("sail"), nullptr);
  EXPECT_THROW(diary->GetObject(), std::logic_error);
  world.Step(0.1);
  world.Create("ship2").Add<Diary>();  // may get the old slot
  EXPECT_FALSE(diary);
}

TEST_F(WorldTest, TypeListsFollowWhatIsCreatedAndDerived) {
  EXPECT_TRUE(world.FindAll<Component>().empty());
  // First has come and gone before its base Diary is asked for; a First made afterwards must still
  // turn up in the list of Diary.
  world.Create("a").Add<First>();
  world.Destroy(world.FindAny("a"));
  world.Step(0.1);
  EXPECT_EQ(world.FindAll<Diary>().size(), 0u);  // asked for while none lives
  auto& b = world.Create("b").Add<First>();
  auto& c = world.Create("c").Add<Diary>();
  EXPECT_EQ(world.FindAll<Diary>(), (std::vector<Diary*>{&b, &c}));
  c.GetObject().SetActive(false);
  EXPECT_EQ(world.FindAll<Diary>().size(), 1u);
  EXPECT_EQ(world.FindAll<Diary>(true).size(), 2u);
}

TEST_F(WorldTest, NamesWithASlashAreNamesFirst) {
  Object& login = world.Create("LOGIN/PANEL");
  Object& ship = world.Create("Ship");
  Object& hold = world.Create("Inventory", &ship);
  EXPECT_EQ(world.FindActive("LOGIN/PANEL"), &login);
  EXPECT_EQ(world.FindActive("Ship/Inventory"), &hold);
  hold.SetActive(false);
  EXPECT_EQ(world.FindActive("Ship/Inventory"), nullptr);
  EXPECT_EQ(ship.Child("Inventory"), &hold);
}

TEST_F(WorldTest, ListenersDieWithTheirOwner) {
  Signal<> clicked;
  int clicks = 0;
  Object& button = world.Create("button");
  auto& handler = button.Add<Diary>();
  // The first listener destroys its own owner in the middle of the call. The second has the same
  // owner and must be skipped even in that call, or clicks would reach 101.
  clicked.Add(handler, [&] {
    ++clicks;
    world.Destroy(&button);
  });
  clicked.Add(handler, [&] { clicks += 100; });
  clicked();
  clicked();
  EXPECT_EQ(clicks, 1);
}

// Lives inside a coroutine frame, so the count falls when the frame is destroyed, whether the
// routine finished, threw or was stopped.
struct Guard {
  explicit Guard(int& count) : count(count) { ++count; }
  ~Guard() { --count; }
  int& count;
};

struct Worker : Component {
  int held = 0, steps = 0;
  std::string ends;
  Routine Child() {
    Guard guard(held);
    co_await Seconds{1};
    ends += "child ";
  }
  Routine Work() {
    Guard guard(held);
    ++steps;
    co_await NextFrame{};
    ++steps;
    co_await Child();
    ends += "parent ";
  }
  Routine Fail() {
    Guard guard(held);
    co_await NextFrame{};
    throw std::runtime_error("rotten plank");
  }
};

TEST_F(WorldTest, RoutinesWaitAndLetGo) {
  auto& worker = world.Create("w").Add<Worker>();
  worker.Start(worker.Work());
  // Start runs the routine up to its first co_await, before any Step.
  EXPECT_EQ(worker.steps, 1);
  world.Step(0.5);
  EXPECT_EQ(worker.steps, 2);
  // The step resumed Work, which went straight on into Child, so both frames hold a guard.
  EXPECT_EQ(worker.held, 2);
  world.Step(0.5);
  // Child began waiting during the last step, so half of its 1 second is over.
  EXPECT_EQ(worker.ends, "");
  world.Step(0.5);
  world.Step(0.5);
  EXPECT_EQ(worker.ends, "child parent ");
  EXPECT_EQ(worker.held, 0);

  auto running = worker.Start(worker.Work());
  world.Step(0.1);
  running.Stop();  // takes the routine it waits for along
  EXPECT_EQ(worker.held, 0);

  LogCapture log;
  worker.Start(worker.Fail());
  world.Step(0.1);
  EXPECT_TRUE(log.Contains("rotten plank"));
  EXPECT_EQ(worker.held, 0);

  int rings = 0;
  auto bell = worker.Every(1, 2, [&] { ++rings; });
  for (int i = 0; i < 60; ++i) world.Step(0.1);
  // The first ring comes after 1 second and the next ones 2 seconds apart: 60 steps of 0.1 make 6
  // seconds, with rings at about 1, 3 and 5.
  EXPECT_EQ(rings, 3);
  bell.Stop();
  worker.Start(worker.Work());
  world.Destroy(&worker.GetObject());
  int* held = &worker.held;
  EXPECT_EQ(*held, 1);
  world.Step(0.1);  // ends the routine while its guard can still reach the component
}

TEST_F(WorldTest, PlacesFollowTheParent) {
  Object& ship = world.Create("ship");
  Object& mast = world.Create("mast", &ship);
  mast.SetLocalPosition({1, 0});
  ship.SetPosition({10, 5});
  ship.SetLocalRotation(90);
  ship.SetLocalScale({2, 2, 1});
  // The local (1, 0) is scaled by 2 to (2, 0), turned by 90 degrees to (0, 2) and moved by (10,
  // 5), which gives (10, 7).
  EXPECT_NEAR(mast.Position().x, 10, 1e-5);
  EXPECT_NEAR(mast.Position().y, 7, 1e-5);
  // Leaving the parent keeps the place in the world, so the mast takes over the ship's scale of 2.
  // With false, as below, the local numbers stay and the place in the world changes instead.
  mast.SetParent(nullptr);
  EXPECT_NEAR(mast.Position().y, 7, 1e-5);
  EXPECT_FLOAT_EQ(mast.LocalScale().x, 2);
  mast.SetParent(&ship, false);
  EXPECT_NEAR(mast.LocalPosition().y, 7, 1e-5);
}

TEST_F(WorldTest, AnExceptionSkipsOnlyItsStep) {
  struct Leaky : Component {
    void OnUpdate() override { throw std::runtime_error("a leak"); }
    void OnDisable() override { throw std::runtime_error("another leak"); }
    // Must run although OnDisable threw just before; the setting is the trace it leaves in the
    // world.
    void OnDestroy() override { GetWorld().settings.SetInt("repaired", 1); }
  };
  Object& hull = world.Create("hull");
  hull.Add<Leaky>();
  world.Create("later").Add<Diary>();
  LogCapture log;
  world.Step(0.1);
  EXPECT_TRUE(log.Contains("hull"));
  EXPECT_NE(Read().find("later.update"), std::string::npos);
  world.Destroy(&hull);
  world.Step(0.1);
  EXPECT_EQ(world.settings.GetInt("repaired"), 1);
}

}  // namespace
