/*
 * Shows a client what the server says about the event map and checks the bar with its countdown
 * and button, the announcements of the boss and its dot on the minimap. The tests play the server
 * by sending its messages or by moving ships in its world, then read the texts on the screen.
 * Requests from the bar's button are collected in `asked`.
 */
#include "client/harbour.h"
#include "client/hud/notices.h"
#include "client/hud/reward_notification_ui.h"
#include "npc/npc_ship.h"
#include "protocol/event_map_messages.h"
#include "visibility/match_distance_interest_management.h"
#include "world/map_zone_manager.h"
#include "world/tropical_client_ui.h"

namespace {

// A player's screen while the server speaks of the event map.
class EventMapScreen : public testing::Test, protected Harbour {
 protected:
  EventMapScreen() {
    WorldScope scope(server);
    net.Handle<TropicalLeaveRequestMessage>([this](Connection&, auto&) { asked += "leave "; });
    net.Handle<TropicalCancelMessage>([this](Connection&, auto&) { asked += "cancel "; });
  }
  // Moves the ship on the server, and gives the client a moment to hear of it.
  void GoTo(const char* map) {
    WorldScope scope(server);
    client->Player()->Get<MapZoneManager>()->ServerTeleportToMap(map, 0, 0);
    StepFor(0.1);
  }
  // Puts the number and the button's label into one string, such as "10/CANCEL TELEPORT". Without
  // a countdown the number is empty, and a hidden bar gives "".
  std::string Bar() {
    if (!IsShown("dezidurteleport")) return "";
    return TextOf("dezidurteleport") + "/" +
           Element("dezidurteleport").GetBelow<Button>()->GetObject().GetBelow<Text>()->GetText();
  }
  void PressBar() {
    Input::Get().Click(Element("dezidurteleport").Get<RectTransform>()->ScreenBounds().Center());
    StepFor(0.1);
  }
  // The newest line is the last text below the notifications.
  static std::string LastLine() {
    return RewardNotificationUI::Instance()->GetObject().GetAllBelow<Text>().back()->GetText();
  }
  std::string asked;
};

TEST_F(EventMapScreen, TheBarCountsAndLeadsOut) {
  EnterWorld();
  EXPECT_EQ(Bar(), "");
  Say(TropicalCountdownMessage{1, 10});
  EXPECT_EQ(Bar(), "10/CANCEL TELEPORT");
  PressBar();
  EXPECT_EQ(asked, "cancel ");
  // A number of -1 ends the countdown.
  Say(TropicalCountdownMessage{0, -1});
  EXPECT_EQ(Bar(), "");

  GoTo("TropicalMap");
  EXPECT_EQ(Bar(), "/TELEPORT OUT OF TROPICAL MAP");
  PressBar();
  PressBar();
  // `asked` isn't emptied in between, so the "cancel " from above still stands in front.
  EXPECT_EQ(asked, "cancel leave ") << "two clicks in a moment ask once";
  Say(LogoutCountdownMessage{9});
  // This countdown comes while the logout runs. It is kept though not shown, and appears with its
  // 9 as soon as the logout ends.
  Say(TropicalCountdownMessage{2, 9});
  EXPECT_EQ(Bar(), "") << "the logout goes first";
  Say(LogoutCountdownMessage{-1});
  EXPECT_EQ(Bar(), "9/CANCEL TELEPORT");
  Say(TropicalCountdownMessage{0, -1});
  GoTo("1-1");
  EXPECT_EQ(Bar(), "");
}

TEST_F(EventMapScreen, AHitThatEndsACountdownIsTold) {
  EnterWorld();
  // Takes away what entering the world has left, so the checks below see new notices alone.
  TakeNotices(player);
  for (const bool isHit : {false, true}) {
    Say(TropicalCountdownMessage{2, 10});
    StepFor(0.1);
    {
      WorldScope scope(server);
      // A single point of damage before the end of the countdown makes the difference between the
      // two rounds.
      if (isHit) client->Player()->Get<PlayerHealth>()->TakeDamage(1);
    }
    Say(TropicalCountdownMessage{0, -1});
    StepFor(0.2);
    EXPECT_EQ(TakeNotices(player), isHit ? "A hit has stopped the teleport." : "");
  }
}

TEST_F(EventMapScreen, TheBossIsAnnouncedAndCounted) {
  EnterWorld();
  GoTo("TropicalMap");
  Say(TropicalStateMessage{75, 75, true, true});
  EXPECT_TRUE(TropicalClientUI::BossActive());
  EXPECT_EQ(TropicalClientUI::KillCount(), 75);
  // A boss without a name is announced as "The Boss".
  const std::pair<const char*, const char*> names[] = {
      {"", "The Boss"}, {"Tropical Leviathan", "Tropical Leviathan"}};
  for (const auto& [name, shown] : names) {
    Say(TropicalBossEventMessage{1, LocalPlayer()->GetObject().Position() + Vec3(1, 1), name});
    EXPECT_TRUE(LastLine().find(shown) != std::string::npos) << LastLine();
  }
  EXPECT_TRUE(player.FindActive("BossSpawnText"));
  StepFor(4.1);
  EXPECT_FALSE(player.FindActive("BossSpawnText"));
  Say(TropicalBossEventMessage{.kind = 2});
  EXPECT_EQ(LastLine(), "The Tropical Boss has been defeated!");
}

TEST_F(EventMapScreen, TheMinimapShowsTheBossFromAfar) {
  {
    WorldScope scope(server);
    // Puts a real interest manager in place of the default before the player enters. The boss,
    // some 67 units away, is then known to the client through isSeenFromAfar.
    net.SetInterest(server.FindFirst<MatchDistanceInterestManagement>());
  }
  EnterWorld();
  GoTo("TropicalMap");
  const Vec3 place = LocalPlayer()->GetObject().Position() + Vec3(60, 30);
  NpcShip* boss;
  {
    WorldScope scope(server);
    boss = server.Instantiate(*server.Template("TropicalLeviathan"), place).Get<NpcShip>();
    // All of this is set before the spawn, so the client gets the boss with its map and flags.
    boss->mapId = "TropicalMap";
    boss->isAdmiralBoss = boss->isTropicalBoss = true;
    boss->Identity()->isSeenFromAfar = true;
    net.Spawn(boss->GetObject());
  }
  StepFor(4);
  ASSERT_TRUE(player.FindActive("NPCDot"));
  // The way from the player's dot to the boss's. The boss lies 60 to the right and 30 up, so both
  // parts must be clearly positive.
  const Vec2 way = player.FindActive("NPCDot")->Get<RectTransform>()->ScreenBounds().Center() -
                   Element("PlayerDot").Get<RectTransform>()->ScreenBounds().Center();
  EXPECT_GT(way.x, 5);
  EXPECT_GT(way.y, 5);
  {
    WorldScope scope(server);
    // Damage as high as its hp sinks the boss in one blow, on the account of this player.
    boss->TakeDamage(+boss->hp, *client, false, false);
  }
  StepFor(0.1);
  EXPECT_EQ(LastLine(), "Raid Map Design unlocked permanently!") << "who sinks him hears of it";
}

TEST_F(EventMapScreen, NothingOutlastsTheConnection) {
  EnterWorld();
  Say(TropicalCountdownMessage{1, 5});
  Say(TropicalStateMessage{40, 75, true, true});
  // The connection breaks in the middle of a countdown and with 40 kills counted, neither of which
  // may show up after the next login.
  StopServer();
  StepFor(0.5);
  EXPECT_EQ(Bar(), "");
  StartServer();
  // The server may have another port after its restart, so the client has to be told.
  player.FindFirst<NetworkManager>()->port = port;
  StepFor(4);
  EnterWorld();
  EXPECT_EQ(Bar(), "");
  EXPECT_EQ(TropicalClientUI::KillCount(), 0);
}

}  // namespace
