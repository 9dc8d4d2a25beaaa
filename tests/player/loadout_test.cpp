/*
 * Checks the rules for moving cannons between ship and storage: nothing beyond the ship's places,
 * no damage cannons beside repair cannons, and no change at all when a move is refused. Further
 * tests cover loading damaged lists from the database and the statistics worked out from the
 * active cannons.
 */
#include "player/loadout.h"

#include <gtest/gtest.h>

#include "engine/log.h"
#include "player/cannon_statistics.h"

static constexpr char heavy[] = "cannon_50pound", light[] = "cannon_30pound",
                      repair[] = "cannon_repair_l1";

TEST(Loadout, EveryChangeKeepsTheRules) {
  // The state before is given as active cannons, stored cannons and the number of places.
  struct Case {
    const char* name;
    Loadout before;
    std::function<bool(Loadout&)> change;
    // What the change must return; where it is false, the lists below equal those before.
    bool isDone;
    ItemList active, storage;
  };
  // EquipAll fills what is free: with 20 of 25 places taken, 5 of 40 heavy cannons move and 35
  // stay. StoreAbove takes from the end of the list: of 40 heavy and 35 light cannons, 50 must go,
  // which are all the light ones and 15 heavy ones. Counts stop at INT32_MAX, as 99 stored and
  // INT32_MAX - 25 more would overflow.
  const Case cases[] = {
      {"the last free place",
       {{{heavy, 70}}, {{heavy, 9}}, 75},
       [](auto& l) { return l.Equip(heavy, 5); },
       true,
       {{heavy, 75}},
       {{heavy, 4}}},
      {"one too many",
       {{{heavy, 70}}, {{heavy, 9}}, 75},
       [](auto& l) { return l.Equip(heavy, 6); },
       false,
       {{heavy, 70}},
       {{heavy, 9}}},
      {"more than there are",
       {{}, {{heavy, 2}}, 75},
       [](auto& l) { return l.Equip(heavy, 3); },
       false,
       {},
       {{heavy, 2}}},
      {"a number from a cheater",
       {{{heavy, 1}}, {{heavy, 2}}, 75},
       [](auto& l) {
         // Each call must refuse, since the chain stops at the first true. Adding INT32_MAX to the
         // one active cannon would overflow an int.
         return l.Equip(heavy, INT32_MAX) || l.Equip(heavy, -1) || l.Store(heavy, -1);
       },
       false,
       {{heavy, 1}},
       {{heavy, 2}}},
      {"beside repair cannons",
       {{{repair, 1}}, {{heavy, 1}}, 75},
       [](auto& l) { return l.Equip(heavy, 1) || l.EquipAll(heavy); },
       false,
       {{repair, 1}},
       {{heavy, 1}}},
      {"as many as fit",
       {{{light, 20}}, {{light, 3}, {heavy, 40}}, 25},
       [](auto& l) { return l.EquipAll(heavy); },
       true,
       {{light, 20}, {heavy, 5}},
       {{light, 3}, {heavy, 35}}},
      {"none fits",
       {{{light, 25}}, {{heavy, 40}}, 25},
       [](auto& l) { return l.EquipAll(heavy); },
       false,
       {{light, 25}},
       {{heavy, 40}}},
      {"all of a kind goes",
       {{{heavy, 4}, {light, 1}}, {{heavy, 1}}, 25},
       [](auto& l) { return l.Store(heavy, 4); },
       true,
       {{light, 1}},
       {{heavy, 5}}},
      {"a smaller ship",
       {{{heavy, 40}, {light, 35}}, {}, 25},
       [](auto& l) { return l.StoreAbove(25); },
       true,
       {{heavy, 25}},
       {{light, 35}, {heavy, 15}}},
      {"more than can be counted",
       {{{heavy, INT32_MAX}, {light, INT32_MAX}}, {{heavy, 99}}, 25},
       [](auto& l) { return l.StoreAbove(25); },
       true,
       {{heavy, 25}},
       {{heavy, INT32_MAX}, {light, INT32_MAX}}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    Loadout loadout = test.before;
    EXPECT_EQ(test.change(loadout), test.isDone);
    EXPECT_EQ(loadout.active, test.active);
    EXPECT_EQ(loadout.storage, test.storage);
  }
}

TEST(Loadout, DamagedCannonsFromTheDatabaseAreSortedOut) {
  LogCapture log;
  // Repair cannons win over the heavy ones: 25 of 30 fit and 5 go to storage, where the 10 heavy
  // ones join the 5 already there. Unknown kinds are dropped, and so is the entry with a count of
  // 0.
  const Loadout cannons = LoadCannons({{"cannon_small", 3}, {light, 0}, {repair, 30}, {heavy, 10}},
                                      {{heavy, 5}, {"x", 1}}, 25);
  EXPECT_EQ(cannons.active, (ItemList{{repair, 25}}));
  EXPECT_EQ(cannons.storage, (ItemList{{heavy, 15}, {repair, 5}}));
  for (const char* line : {"PURGED old cannon from active: cannon_small x3",
                           "MOVED mixed active cannon to storage: cannon_50pound x10",
                           "PURGED old cannon from storage: x x1"})
    EXPECT_TRUE(log.Contains(line)) << line;
}

TEST(CannonStatistics, AreMeansOfTheCannonsThatDoDamage) {
  const auto mixed = CannonStatistics::Of({{heavy, 40}, {light, 35}});
  EXPECT_FLOAT_EQ(mixed.range, 5.6f);
  // The expected value is rounded to two places, hence the tolerance of half a unit in the last
  // one.
  EXPECT_NEAR(mixed.critChance, 7.67, 0.005);
  EXPECT_FLOAT_EQ(mixed.reloadTime, 4.6f);
  EXPECT_NEAR(mixed.hitProbability, 76.67, 0.005);
  // Repair cannons do no damage, so there is nothing to take a mean of and fixed values come back
  // instead.
  const auto none = CannonStatistics::Of({{repair, 5}});
  EXPECT_EQ(none.range, 0);
  EXPECT_EQ(none.reloadTime, 3);
  EXPECT_EQ(none.hitProbability, 100);
}
