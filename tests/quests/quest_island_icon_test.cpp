/*
 * Checks the quest givers on the islands: the sign each one shows, its answer to a click, and
 * whether a ship can get to it. The first two tests place the ship on the server with SendToGiver,
 * step the sea so that the client catches up, and then look at the icons in the client's world.
 * The last one needs no player and searches the loaded map for routes.
 */
#include "client/hud/notices.h"
#include "engine/colliders.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/grid.h"
#include "engine/text.h"
#include "persistence/player_save.h"
#include "quests/quest_giver.h"
#include "quests/quest_manager.h"
#include "quests/quest_npc_ui.h"
#include "world/edge_spawn_safety.h"
#include "world/grid_pathfinder.h"

TEST(QuestIslandIcon, ShowsWhatThePlayerCanDoThere) {
  Sea sea;
  World& client = sea.Join({.headless = false});
  Object& ship = sea.ServerShip(client).GetObject();
  // Signs are drawn on the client, so this looks there after half a second of travel. An untinted
  // giver counts as bright.
  const auto expectSign = [&](const std::string& mapId, const char* picture, bool isBright) {
    SendToGiver(ship, mapId);
    sea.StepFor(0.5);
    WorldScope scope(client);
    for (auto* giver : client.FindAll<QuestIslandIcon>()) {
      if (giver->mapId != mapId) continue;
      const auto* sign = giver->GetObject().Child("QuestStatus")->Get<SpriteRenderer>();
      ASSERT_TRUE(sign->GetSprite());
      EXPECT_EQ(sign->GetSprite()->path, Concat("questreadyorno/", picture)) << mapId;
      EXPECT_EQ(giver->Get<SpriteRenderer>()->Tint() == Color(), isBright) << mapId;
    }
  };
  // State 1 is a quest under way and 2 one ready to be claimed. The quest is taken on 1-1 and
  // handed in on 1-2, so the bright ready sign moves from the first giver to the second.
  const auto setFirstQuest = [&](int state) {
    PlayerState progress;
    progress.questData = {{"quest_1_1", state}};
    ship.Get<QuestManager>()->Apply(progress);
  };
  expectSign("1-1", "3", true);
  expectSign("1-2", "5", false);
  setFirstQuest(1);
  expectSign("1-1", "1", true);
  expectSign("1-2", "4", true);
  setFirstQuest(2);
  expectSign("1-1", "5", false);
  expectSign("1-2", "3", true);
}

TEST(QuestIslandIcon, AnswersEveryClick) {
  Sea sea;
  World& client = sea.Join({.headless = false});
  {
    WorldScope scope(client);
    // The dialog has to exist in the client's world before a click can open it.
    client.Instantiate(*client.Template("screens/quests/dialog"));
  }
  Object& ship = sea.ServerShip(client).GetObject();
  const struct {
    const char* mapId;
    float distance;
    bool isSignAButton;
    const char* notice;
  } cases[] = {{"1-1", 9, false, "Sail closer."},
               {"1-2", 9, false, "No quest here now."},
               {"1-2", 3, false, "No quest here now."},
               {"1-1", 3, true, ""}};
  // The case that opens the dialog comes last, so the earlier ones start with it closed.
  for (const auto& c : cases) {
    SendToGiver(ship, c.mapId, c.distance);
    sea.StepFor(0.6);
    // Throws away notices from sailing here, so that the text compared below comes from the click
    // alone.
    TakeNotices(client);
    WorldScope scope(client);
    for (auto* giver : client.FindAll<QuestIslandIcon>()) {
      if (giver->mapId != c.mapId) continue;
      const Vec2 sign = giver->GetObject().Child("QuestStatus")->Position().XY();
      EXPECT_TRUE(giver->IsAt(giver->GetObject().Position().XY()));
      // The giver itself can be clicked in every case, but the sign above it only when the ship is
      // close and there is a quest.
      EXPECT_EQ(giver->IsAt(sign), c.isSignAButton) << c.notice;
      giver->TryHandleClickFromWorldInput();
    }
    EXPECT_EQ(TakeNotices(client), c.notice);
    EXPECT_EQ(QuestNpcUI::CreateInstance()->IsVisibleForMap(c.mapId), c.isSignAButton);
  }
}

TEST(QuestIslandIcon, ShipsReachEveryGiver) {
  World world;
  WorldScope scope(world);
  world.LoadScenes({"world"});
  const Grid* grid = world.FindFirst<Grid>();
  int givers = 0;
  std::vector<Cell> route;
  for (auto* giver : world.FindAll<QuestIslandIcon>()) {
    ++givers;
    const Object& map = *giver->GetObject().Parent();
    const auto* sea = map.Child("SeaBounds " + map.name)->Get<BoxCollider>();
    const Cell at = grid->At(giver->GetObject().Position().XY());
    // A giver may stand on land, so the search starts at its cell and takes the nearest free one.
    const auto near = ServerGridPathfinder::TryFindNearestFree(grid, sea, at, 16);
    ASSERT_TRUE(near) << map.name;
    // A ship waiting in that cell must be within the giver's reach, otherwise the giver could not
    // be used from there.
    EXPECT_LT(Distance(grid->Center(*near), giver->GetObject().Position().XY()),
              giver->activationDistance)
        << map.name;
    // Being near is not enough: a route must also lead there from the middle of the map object.
    EXPECT_TRUE(ServerGridPathfinder::TryBuildRoute(grid, sea, grid->At(map.Position().XY()), *near,
                                                    {}, route, 500))
        << map.name;
  }
  // Without this count the loop would also pass on a world with no givers.
  EXPECT_EQ(givers, 21);
}
