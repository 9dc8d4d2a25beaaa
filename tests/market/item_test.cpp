/*
 * Looks wares up by id and compares what is found with a table of samples from several kinds. The
 * way back is walked too, from the list of a kind to the lookup, along with loading the icon.
 * Elite ships follow a registry of their own, so the second test changes that registry and asks
 * the same lookup again.
 */
#include "market/item.h"

#include <gtest/gtest.h>

#include "engine/draw/sprite.h"
#include "engine/world.h"
#include "market/elite_def.h"

TEST(Items, AreDescribedInOneWay) {
  World world({.headless = false});
  WorldScope scope(world);
  const struct {
    const char* id;
    ItemKind kind;
    const char* name;
    int gold, pearls, lotSize;
    const char* text;
  } cases[] = {
      {"cannon_30pound", ItemKind::Cannon, "30 Pound Cannon", 30000, 0, 1,
       "Weapon slots: 1\n\nPossible effects\n+4 Range\n+7 sec. Reload time\n+50% Hit "
       "probability\n\n"
       "Elite Ammunition:\n+1 ELP bonus"},
      {"ammo_hollow", ItemKind::Ammo, "Hollow", 100, 0, 100,
       "Ammo slots: 1\n\nPossible effects\n+30 Damage\nNo ELP bonus"},
      {"speed_stone", ItemKind::Ammo, "Speed Stone", 0, 250, 1,
       "\nPossible effects\n+40% Ship speed"},
      {"sail_small", ItemKind::Sail, "Small Sail", 3500, 0, 1,
       "Sail slots: 1\n\nPossible effects\n+1.5% Ship speed"},
      {"rocket_elmo", ItemKind::Rocket, "Elmo's Fire", 0, 350, 1,
       "\nPossible effects\n-30% Slow\nSlow duration: 5s\nRange: 3\nCooldown: 8s"},
      {"elite_55", ItemKind::Elite, "Rat Pack", 5000000, 0, 1, "+1% DMG\n30,000 HP"},
      {"elite_98", ItemKind::Elite, "Ghost Ship 2", 0, 750000, 1, "Design-only visual skin"},
  };
  for (auto& expected : cases) {
    const Item* item = Item::Find(expected.id);
    // This has to end the test, since the lines below dereference the pointer.
    ASSERT_TRUE(item) << expected.id;
    EXPECT_EQ(item->kind, expected.kind) << expected.id;
    EXPECT_EQ(item->displayName, expected.name);
    EXPECT_EQ(item->goldCost, expected.gold) << expected.id;
    EXPECT_EQ(item->pearlsCost, expected.pearls) << expected.id;
    EXPECT_EQ(item->lotSize, expected.lotSize) << expected.id;
    EXPECT_EQ(item->text, expected.text);
  }
  // Upper and lower case differ in ids, and the elite prefix needs a level that the registry
  // knows: elite_55 is found, elite_11 isn't.
  for (const char* unknown : {"", "Ammo_hollow", "elite_", "elite_11"})
    EXPECT_EQ(Item::Find(unknown), nullptr) << unknown;

  for (int kind = 0; kind <= int(ItemKind::Equipment); ++kind)
    for (const Item& item : Item::All(ItemKind(kind))) {
      // Addresses are compared, so two wares that share an id fail here: the lookup can return
      // just one of them.
      EXPECT_EQ(Item::Find(item.id), &item);
      EXPECT_TRUE(Sprites::Load(item.iconSpritePath)) << item.id;
    }
}

TEST(Items, EliteShipsFollowTheirList) {
  World world;
  WorldScope scope(world);
  EXPECT_EQ(Item::Find("elite_12"), nullptr);
  auto ships = EliteDef::GetAll();
  ships.push_back({.eliteLevel = 12, .displayName = "Night Heron"});
  // The list was copied out, so the new ship counts from the moment the list is handed back.
  EliteDef::SetRegistry(ships);
  ASSERT_TRUE(Item::Find("elite_12"));
  EXPECT_EQ(Item::Find("elite_12")->displayName, "Night Heron");
}
