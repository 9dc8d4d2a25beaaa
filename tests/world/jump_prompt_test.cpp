/*
 * Drives a client that has a screen, together with the server, through arrivals and jumps, and
 * reads back which HUD elements are active and what they say. The fixture builds the part of the
 * HUD that the prompt needs. The tests then sail the ship by clicks, step the shared clock and
 * look up the client's objects by name. Map and health are read or changed on the server's copy of
 * the ship, so a change reaches the screen only after some steps.
 */
#include "world/jump_prompt.h"

#include "client/shell/login_manager.h"
#include "combat/player_health.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "net/record.h"
#include "protocol/login_messages.h"
#include "sea_test.h"
#include "world/map_zone_manager.h"

namespace {

// A player in front of a screen.
class JumpPromptTest : public testing::Test, protected Sea {
 protected:
  JumpPromptTest() {
    player = &Join({.headless = false});
    WorldScope scope(*player);
    Object& canvas = player->Create("HudCanvas");
    canvas.Add<Canvas>();
    player->Instantiate(*player->Template("action_bar"), &canvas).name = "dezidurjump";
    player->Create("Login").Add<LoginManager>();
    Step();
    {
      // This message comes from the server, so its world has to be current again while the
      // player's scope is still open.
      WorldScope serverAgain(server);
      ServerShip(*player).Get<NetIdentity>()->Owner()->Send(PlayerDataReadyMessage{});
    }
    Step();
    Step();
  }
  // What the element says, or nothing while it is hidden.
  std::string Shown(const char* name) {
    const Object* element = player->FindActive(name);
    return element ? element->GetBelow<Text>()->GetText() : "";
  }
  float Opacity(const char* name) { return player->FindActive(name)->Get<Text>()->color.a; }
  void SailTo(Vec2 place) {
    Click(*player, place);
    // Allows a second for every two units and one to spare: 29.6 units get 15.8 seconds.
    StepFor(Distance(place, PlaceOf(ServerShip(*player))) / 2 + 1);
  }
  MapZoneManager& OnServer() { return *ServerShip(*player).Get<MapZoneManager>(); }

  World* player;
};

TEST_F(JumpPromptTest, ArrivalIsToldForTwoSeconds) {
  EXPECT_EQ(Shown("MapNotifyText"), "Map 1-1");
  StepFor(1.3);
  EXPECT_EQ(Opacity("MapNotifyText"), 1);
  StepFor(0.5);
  // 1.8 seconds after the start the text is fading; at 2.1 it is gone.
  EXPECT_NEAR(Opacity("MapNotifyText"), 0.4f, 0.1f);
  StepFor(0.3);
  EXPECT_EQ(Shown("MapNotifyText"), "");

  auto arrive = [&](const char* map) {
    WorldScope scope(server);
    OnServer().ServerTeleportToMap(map, 0, 0);
    StepFor(0.1);
    return Shown("MapNotifyText");
  };
  EXPECT_EQ(arrive("TropicalMap"), "Tropical Map");
  EXPECT_EQ(arrive("Revor"), "");
}

TEST_F(JumpPromptTest, ButtonAndKeyAppearWhereAJumpIsPossible) {
  auto isOffered = [&] { return player->FindActive("dezidurjump") != nullptr; };
  EXPECT_FALSE(isOffered());
  SailTo({0, 29.6f});  // 3-1 asks for level 3
  EXPECT_FALSE(isOffered());
  for (float y : {17.3f, 5.1f, -4.6f, 0.f}) {  // cells end at different distances from the edge
    SailTo({29.6f, y});
    ASSERT_TRUE(isOffered()) << y;
  }

  auto bar = player->FindActive("dezidurjump")->Get<RectTransform>();
  WorldScope scope(*player);
  Input::Get().Click(bar->ScreenBounds().Center());
  StepFor(0.2);
  EXPECT_EQ(OnServer().currentMapId, "1-2");
  EXPECT_FALSE(isOffered());

  // Map 1-2 is centred on x = 150, so this is its left edge, which leads back to 1-1.
  SailTo({150 - 29.6f, 0});
  ASSERT_TRUE(isOffered());
  {
    WorldScope onServer(server);
    ServerShip(*player).Get<PlayerHealth>()->hp -= 10;
  }
  StepFor(0.5);
  EXPECT_FALSE(isOffered());
  EXPECT_EQ(Shown("MapHintText2"), "<color=white>You were damaged recently. Wait 6s.</color>");
  StepFor(6);
  EXPECT_TRUE(isOffered());
  EXPECT_EQ(Shown("MapHintText2"), "");
  Input::Get().Press('e');
  StepFor(0.2);
  EXPECT_EQ(OnServer().currentMapId, "1-1");
}

}  // namespace
