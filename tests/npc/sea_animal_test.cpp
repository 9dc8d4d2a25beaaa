/*
 * Hunts orcas, first on the whole server with stored accounts and then in a simulated sea with a
 * client that draws. The server tests check how rewards are divided and which players' presence
 * lets the time until the return run. The last test compares the picture with the clickable area
 * on the client through a sinking and a quick return.
 */
#include "engine/colliders.h"
#include "engine/draw/sprite_renderer.h"
#include "npc/animal_entity.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"
#include "world/sea_test.h"

namespace {

AnimalEntity& SpawnOrcas(World& server) {
  Object& object = server.Instantiate(*server.Template("Orcas"), {-5, 2.25f});
  auto& orcas = *object.Get<AnimalEntity>();
  orcas.animalName = "Orcas";
  orcas.mapId = "1-1";
  orcas.maxHp = 400;
  // Equal lower and upper bounds take chance out of the rewards, so shares can be checked exactly.
  orcas.minGoldReward = orcas.maxGoldReward = 300;
  orcas.minExpReward = orcas.maxExpReward = 80;
  orcas.ServerChooseRandomSpawnSprite();
  NetServer::Current().Spawn(object);
  return orcas;
}

class SeaAnimalServer : public GameServerTest {
 protected:
  Connection& ConnectionOf(const char* player) { return *ServerShip(player)->Owner(); }
  void SailTo(const char* player, const char* map) {
    ServerShip(player)->Get<MapZoneManager>()->ServerTeleportToMap(map, 0, 0);
  }
};

TEST_F(SeaAnimalServer, PaysItsHunters) {
  LogIn("anne");
  LogIn("ben");
  const auto stored = [&](const char* player) {
    return std::array{Stored<int>("gold", player), Stored<int>("exp", player),
                      Stored<int>("monster_kills", player)};
  };
  const auto anneBefore = stored("anne"), benBefore = stored("ben");
  AnimalEntity& orcas = SpawnOrcas(*server);
  // Anne's 300 of 400 bring 225 gold and 60 experience. Of Ben's 150 the remaining 100 count, for
  // 75 and 20. His 1000 strike a dead animal and must add neither reward nor kill.
  orcas.TakeDamage(300, ConnectionOf("anne"));
  EXPECT_TRUE(orcas.IsInCombat());
  orcas.TakeDamage(150, ConnectionOf("ben"));
  orcas.TakeDamage(1000, ConnectionOf("ben"));
  EXPECT_TRUE(orcas.isDead);
  const auto gained = [](std::array<int, 3> before, int gold, int exp, int kills) {
    return std::array{before[0] + gold, before[1] + exp, before[2] + kills};
  };
  WaitUntil([&] { return stored("anne") == gained(anneBefore, 225, 60, 0); });
  WaitUntil([&] { return stored("ben") == gained(benBefore, 75, 20, 1); });
}

TEST_F(SeaAnimalServer, ReturnsWhileSomebodyIsThere) {
  TestPlayer& anne = LogIn("anne");
  LogIn("ben");
  SailTo("ben", "1-2");
  AnimalEntity& orcas = SpawnOrcas(*server);
  const Vec3 grave = orcas.GetObject().Position();
  orcas.TakeDamage(400, ConnectionOf("ben"));
  // Time counts while a connected player is on the animal's map: 20 seconds with Anne, none of the
  // 50 after her plug is pulled, then 38 with Ben. That makes 58, still too few, and 4 more bring
  // the animal back.
  StepFor(20);
  PullThePlug(anne);
  StepFor(50);
  ASSERT_TRUE(ServerShip("anne")) << "it counts no longer, but is still there";
  SailTo("ben", "1-1");
  StepFor(38);
  EXPECT_TRUE(orcas.isDead);
  StepFor(4);
  EXPECT_FALSE(orcas.isDead);
  EXPECT_EQ(orcas.hp, 400);
  EXPECT_NE(orcas.GetObject().Position(), grave);
}

TEST(SeaAnimal, CanBeClickedAsSoonAsItIsBack) {
  Sea sea;
  World& client = sea.Join({.headless = false});
  AnimalEntity& orcas = SpawnOrcas(sea.server);
  sea.StepFor(1);
  WorldScope scope(client);
  const AnimalEntity& seen = *FindSpawned(orcas.NetId())->Get<AnimalEntity>();
  // Each call also checks that picture and collider agree, so what is seen can be clicked.
  const auto isShown = [&] {
    const auto sprites = seen.GetObject().Child("Body")->GetAllBelow<SpriteRenderer>(true);
    EXPECT_EQ(sprites[0]->IsEnabled(), seen.Get<Collider>()->IsEnabled());
    return sprites[0]->IsEnabled();
  };
  EXPECT_TRUE(isShown());
  EXPECT_TRUE(seen.GetObject().GetBelow<SpriteRenderer>()->GetSprite());
  const auto onServer = [&](auto&& action) {
    WorldScope server(sea.server);
    action();
  };
  onServer([&] { orcas.TakeDamage(400, *sea.ServerShip(client).Owner()); });
  sea.StepFor(2.3);
  EXPECT_FALSE(isShown());
  // Runs the animal's waiting time by hand without stepping the sea, so the client hears of the
  // return late. The player's ship follows, as the animal may come back elsewhere.
  onServer([&] {
    while (orcas.isDead) orcas.ServerTickAnimal(1);
    sea.ServerShip(client).ForceTeleportSnap(orcas.GetObject().Position(), 0);
  });
  sea.Step();
  sea.Step();
  EXPECT_TRUE(isShown());
  sea.StepFor(1);
  EXPECT_TRUE(isShown());
  EXPECT_EQ(seen.GetObject().Position(), orcas.GetObject().Position());
}

}  // namespace
