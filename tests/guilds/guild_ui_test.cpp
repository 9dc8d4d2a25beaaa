/*
 * Opens the guild window in a client and plays the server's part with handlers that answer from
 * one guild record and note down the orders they get. Tests change that record or push messages to
 * the client, press buttons at their place on the screen, and then look at the buttons, texts and
 * notices. They also follow the cached role, which other code can ask for through a static call
 * and which has to fall back to plain member when the guild is gone.
 */
#include "guilds/guild_ui.h"

#include <array>

#include "client/harbour.h"
#include "client/hud/reward_notification_ui.h"
#include "client/kit/window.h"
#include "protocol/guild_messages.h"
#include "world/ship_identity.h"

namespace {

// One member of each role, in a fixed order, so that a row in the window stands for a known rank.
// The ids 1 to 4 equal the places of the rows.
GuildInfoResponseMessage SomeGuild(int myRole) {
  GuildInfoResponseMessage guild{.inGuild = true,
                                 .guildId = 12,
                                 .guildName = "Loot",
                                 .guildTag = "AAA",
                                 .myRole = myRole,
                                 .treasury = 1234567,
                                 .treasuryPearls = 89012,
                                 .memberCount = 4,
                                 .maxMembers = 75,
                                 .onlineCount = 1,
                                 .ownedIslandCount = 1,
                                 .marketDiscountPercent = 3,
                                 .npcDamageBonusPercent = 1.7f};
  guild.members = {{1, "Anne", GuildRole::Leader, true},
                   {2, "Bill", GuildRole::CoLeader, false},
                   {3, "Cora", GuildRole::Diplomat, false},
                   {4, "Dan", GuildRole::Member, false}};
  guild.logEntries = {{1700000000, AsWritten("Anne") + " joined the guild."}};
  return guild;
}

class GuildWindowTest : public testing::Test, protected Harbour {
 protected:
  GuildWindowTest() {
    EnterWorld();
    WorldScope scope(server);
    // The record is read when the request comes, so a test can change guild and have the next
    // request answered with the new state.
    net.Handle<GuildInfoRequestMessage>([this](Connection& from, auto&) { from.Send(guild); });
    net.Handle<GuildKickMessage>(
        [this](Connection&, GuildKickMessage& order) { kicked.push_back(order.targetPlayerId); });
    // Counted but not answered; the tests look at how often the client asks.
    net.Handle<GuildApplicationsRequestMessage>([this](Connection&, auto&) { ++questions; });
    net.Handle<GuildDisbandMessage>([this](Connection&, auto&) { ++disbandings; });
    net.Handle<GuildSendGoldMessage>(
        [this](Connection&, GuildSendGoldMessage& order) { sent.push_back(order.amount); });
  }
  void Open(const char* tab) {
    Click("guild");
    StepFor(0.2);
    Click(tab);
  }
  Object& Row(int place) {  // of the members; the pattern comes first
    return *Element("MembersScroll").FindBelow("Content")->Children()[size_t(place)];
  }
  std::string ButtonsOf(int place) {
    // Names of the visible buttons, each followed by a space, as in "Gold Kick ". An empty string
    // means that none is offered.
    std::string offered;
    for (Object* button : Row(place).FindBelow("Actions")->Children())
      if (button->IsActive()) offered += button->name + " ";
    return offered;
  }
  void Press(Object& button) {
    Input::Get().Click(button.Get<RectTransform>()->ScreenBounds().Center());
    StepFor(0.1);
  }
  // The text shown under the RewardNotificationUI, the last one if there are several, and empty if
  // there is none.
  std::string Notice() {
    StepFor(0.1);
    std::string notice;
    player.ForEach<Text>([&](Text& text) {
      if (text.GetObject().GetAbove<RewardNotificationUI>()) notice = text.GetText();
    });
    return WithoutMarks(notice);
  }

  GuildInfoResponseMessage guild = SomeGuild(GuildRole::Leader);
  std::vector<int> kicked;
  int disbandings = 0;
  int questions = 0;  // for the applications
  std::vector<int64_t> sent;
};

TEST_F(GuildWindowTest, OffersWhatTheRankAllows) {
  Open("TabMyGuild");
  EXPECT_EQ(TextOf("Treasury"), "Gold: 1,234,567");
  EXPECT_EQ(TextOf("Gains"), "Islands: 1 | Market Discount: 3% | NPC DMG: +1.7%");
  EXPECT_EQ(GuildUI::CachedMyRole(), GuildRole::Leader);
  // The first index is the player's own role, the second the member's row. In the second line the
  // player is the leader: Anne's row, his own, offers Gold alone, while Bill's can also be demoted
  // or kicked.
  const std::array<std::string, 4> offered[] = {
      {"", "", "", ""},  // to members
      {"Gold ", "SetDip SetMem Gold Kick ", "SetCo SetMem Gold Kick ", "SetCo SetDip Gold Kick "},
      {"Gold ", "Gold ", "SetMem Gold Kick ", "SetDip Gold Kick "},
      {"", "", "", ""}};
  for (int role = 0; role < 4; ++role) {
    guild.myRole = role;
    Say(guild);
    // Row 0 is the pattern, so the members start at 1.
    for (int row = 0; row < 4; ++row) EXPECT_EQ(ButtonsOf(row + 1), offered[role][size_t(row)]);
    EXPECT_EQ(IsShown("AppsBtn"), GuildRole::Manages(role));
    EXPECT_EQ(IsShown("DisbandBtn"), role == GuildRole::Leader);
    EXPECT_EQ(IsShown("LeaveBtn"), role != GuildRole::Leader);
  }
}

TEST_F(GuildWindowTest, OrdersOnce) {
  Open("TabMyGuild");
  Press(*Row(4).FindBelow("Kick"));
  // Pressed right after the first kick, this one must not be sent: the list of kicked players
  // holds Dan's id 4 and not Cora's 3.
  Press(*Row(3).FindBelow("Kick"));
  EXPECT_EQ(kicked, std::vector{4});

  Press(*Row(2).FindBelow("Gold"));
  Object& popup = Element("SendGoldPopup");
  // An amount of 0 sends nothing and leaves the popup open; 5000 is sent and closes it.
  for (const char* amount : {"0", "5000"}) {
    popup.GetBelow<InputField>()->SetText(amount);
    Press(*popup.FindBelow("Confirm"));
    EXPECT_EQ(popup.IsActive(), amount == std::string("0"));
  }
  EXPECT_EQ(sent, std::vector<int64_t>{5000});

  for (const char* answer : {"Cancel", "Confirm"}) {
    Press(Element("DisbandBtn"));
    // In the first round this shows that the button merely asks, in the second that Cancel has
    // sent nothing.
    EXPECT_EQ(disbandings, 0);
    Object& dialog = Element("DialogCanvas");
    EXPECT_EQ(TextOf(*dialog.FindBelow("Question")),
              "Disband Loot? The guild and its 1,234,567 gold and 89,012 pearls will be lost.");
    Press(*dialog.FindBelow(answer));
  }
  EXPECT_EQ(disbandings, 1);
}

TEST_F(GuildWindowTest, TheListOfApplicationsStaysClosed) {
  Open("TabMyGuild");
  Press(Element("AppsBtn"));
  EXPECT_EQ(questions, 1);
  StepFor(1);
  Say(GuildActionResponseMessage{true, "Accepted!"});
  StepFor(2);
  // The accepted application brings two more questions, one of them delayed, after the first one
  // on opening.
  EXPECT_EQ(questions, 3) << "it may have missed the change";
  Say(GuildActionResponseMessage{true, "Accepted!"});
  // Closed right after the answer, the window has asked once more, which makes 4. The delayed
  // question must neither follow nor open the list again.
  Element("ApplicationsPopup").Get<Window>()->Close();
  StepFor(2);
  EXPECT_FALSE(IsShown("ApplicationsPopup"));
  EXPECT_EQ(questions, 4);
}

TEST_F(GuildWindowTest, TellsWhatBecameOfAnApplication) {
  // Without a text the success flag picks a standard one. Waiting times show at most two units:
  // 21540 seconds are 5 hours and 59 minutes, 3659 are 1 hour and 59 seconds and appear as 1h, 90
  // are 1m 30s. A missing number counts as one second, and words before the prefix are kept.
  const std::pair<GuildApplyResponseMessage, std::string> answers[] = {
      {{true, {}}, "Application sent!"},
      {{false, {}}, "Guild application failed."},
      {{false, "LOC:GUILD_JOIN_COOLDOWN|21540"}, "You can join or create a guild again in 5h 59m."},
      {{false, "LOC:GUILD_JOIN_COOLDOWN|3659"}, "You can join or create a guild again in 1h."},
      {{false, "Wait: LOC:GUILD_JOIN_COOLDOWN|90"},
       "Wait: You can join or create a guild again in 1m 30s."},
      {{false, "LOC:GUILD_JOIN_COOLDOWN|"}, "You can join or create a guild again in 1s."}};
  for (auto& [answer, notice] : answers) {
    Say(answer);
    EXPECT_EQ(Notice(), notice);
  }
}

TEST_F(GuildWindowTest, WhoIsAcceptedLearnsItFromHisShip) {
  // Changes the tag on the server's ship and gives it time to reach the client. No guild message
  // is sent, so the client has to notice the change by itself and ask for the guild.
  const auto setTag = [&](const char* tag) {
    {
      WorldScope scope(server);
      client->Player()->Get<ShipIdentity>()->SetGuildTag(tag);
    }
    StepFor(0.3);
  };
  setTag("AAA");
  EXPECT_EQ(Notice(), "Welcome to the guild [AAA]!");
  EXPECT_EQ(TextOf("MyGName"), "(12) Loot");

  // Emptied before the tag, so that the request which the change sets off is answered with no
  // guild.
  guild = {};
  setTag("");  // he has been removed
  EXPECT_EQ(GuildUI::CachedMyRole(), GuildRole::Member);
}

TEST_F(GuildWindowTest, ShowsNothingOfAGuildThatIsGone) {
  Open("TabLogbook");
  EXPECT_TRUE(IsShown("LogbookContent"));
  guild = {};
  Say(guild);
  EXPECT_TRUE(IsShown("SearchContent"));
  EXPECT_FALSE(IsShown("TabMyGuild"));
  EXPECT_EQ(GuildUI::CachedMyRole(), GuildRole::Member);

  // Fills the window with a guild, a search result and a typed amount, so that there is something
  // to be left over when the connection ends.
  Say(SomeGuild(GuildRole::Leader));
  Say(GuildSearchResponseMessage{{{{12, "Loot", "AAA", 75}}}});
  Type("DonateInput", "500");
  StopServer();  // the next player here has another account
  StepFor(1);
  EXPECT_EQ(GuildUI::CachedMyRole(), GuildRole::Member);
  EXPECT_FALSE(Row(1).IsActiveSelf());
  EXPECT_FALSE(Element("ResultsScroll").FindBelow("Content")->Children()[2]->IsActiveSelf());
  EXPECT_EQ(Element("DonateInput").Get<InputField>()->GetText(), "");
}

}  // namespace
