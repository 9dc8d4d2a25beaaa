/*
 * Tests the search for another player's ship from both ends. On a test server Ask sends one
 * request as Anne's client and turns the answer into a short text, while the purse shows what the
 * search cost; a search that finds a ship takes 1000 pearls and a refused one takes none. The
 * window is tested apart from that, with answers made up by Harbour.
 */
#include "client/harbour.h"
#include "player/player_currency.h"
#include "protocol/chat_messages.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

namespace {

class ShipSpyTest : public GameServerTest {
 protected:
  // The answer to a request that Anne sends four seconds after the last one.
  std::string Ask(TestPlayer& anne, const std::string& query) {
    StepFor(4);
    answers.clear();
    {
      WorldScope client(anne.world);
      NetClient::Current().Handle<ShipSpyResponseMessage>([this](auto& answer) {
        // Appends instead of assigning, so a second answer would show as a doubled text.
        answers += answer.found
                       ? Concat(*answer.playerName, " at ", *answer.mapId, ' ', *answer.coordinate)
                   : answer.notEnoughPearls   ? "no pearls"
                   : answer.selfTargetBlocked ? "oneself"
                                              : "nobody";
      });
    }
    anne.Send(ShipSpyRequestMessage{query});
    StepFor(0.2);
    return answers;
  }
  std::string answers;
};

TEST_F(ShipSpyTest, FindsShipsForPearls) {
  TestPlayer &anne = LogIn("Anne"), &bob = LogIn("Bob");
  auto& purse = *ServerShip("Anne")->Get<PlayerCurrency>();
  const Synced<int>& pearls = purse.pearls;
  ServerShip("Bob")->Get<MapZoneManager>()->ServerTeleportToMap("1-1", 0, 0);
  const std::string bobsId = Concat(ServerShip("Bob")->playerId);
  const std::string found = "Bob at 1-1 30/BD";

  // Leaves 999 pearls, one too few. The 2501 received next make 3500, which the four refused
  // searches must not touch.
  purse.RemovePearls(pearls - 999);
  EXPECT_EQ(Ask(anne, "Bob"), "no pearls");
  purse.Receive(0, 2501, 0);
  for (auto [query, answer] :
       {std::pair{"Anne", "oneself"}, {"Carla", "nobody"}, {"  ", "nobody"}, {"-1", "nobody"}})
    EXPECT_EQ(Ask(anne, query), answer) << query;
  EXPECT_EQ(pearls, 3500);
  // Blanks around the name and its case don't matter. The price is taken now: 3500 - 1000 = 2500.
  EXPECT_EQ(Ask(anne, " bob "), found);
  EXPECT_EQ(pearls, 2500);

  // Bob's connection breaks without a logout. His ship can still be found, this time by its player
  // id, and the search costs the usual 1000.
  PullThePlug(bob);
  EXPECT_EQ(Ask(anne, bobsId), found) << "the ship is still there";
  EXPECT_EQ(pearls, 1500);

  StepFor(4);
  answers.clear();
  // A hundred requests at once get one answer; the others are dropped without a reply.
  for (int i = 0; i < 100; ++i) anne.Send(ShipSpyRequestMessage{"Anne"});
  StepFor(1);
  EXPECT_EQ(answers, "oneself") << "once";
}

TEST(ShipSpyWindow, KeepsTheCoordinateWithItsName) {
  Harbour sea;
  sea.EnterWorld();
  sea.Click("shipspy");
  // A short and a long map name make the text wrap at different places, and in neither case may a
  // word end up alone.
  for (const char* map : {"1-1", "TropicalMap"}) {
    sea.Say(ShipSpyResponseMessage{
        .found = true, .playerId = 123456, .mapId = map, .coordinate = "30/BD"});
    EXPECT_NE(sea.TextOf("ResultText").find("30/BD"), std::string::npos);
    EXPECT_EQ(sea.LoneWordOf("ResultText"), "") << map;
  }
}

}  // namespace
