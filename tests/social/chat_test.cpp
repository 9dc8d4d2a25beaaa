/*
 * Logs players in to a test server, sends chat lines as their clients and compares what each
 * client receives, written out as plain text. Join sets up the handlers that collect this text
 * under the player's name, and Heard lets time pass and then takes it. Since Heard empties the
 * text, each check covers only what came after the one before. The number before a name is the
 * channel: 0 for Chat, 1 for Global, 2 for Guild.
 */
#include "guilds/guild_system.h"
#include "protocol/chat_messages.h"
#include "server/login_test.h"
#include "world/map_zone_manager.h"

namespace {

// Players at sea, and what each of them hears.
class ChatTest : public GameServerTest {
 protected:
  TestPlayer& Join(const std::string& name) {
    TestPlayer& player = LogIn(name);
    WorldScope client(player.world);
    NetClient& net = NetClient::Current();
    // The handler keeps a reference into the map, which stays valid when later players are added,
    // because a std::map does not move its entries. The scope above makes this player's client the
    // current one.
    net.Handle<ChatBroadcastBatchMessage>([&heard = heard[name]](auto& batch) {
      for (auto& line : *batch.lines)
        heard += Concat(line.channel, ' ', *line.senderName, ": ", *line.message, "\n");
      // An empty line ends each batch, so the expected texts also tell how many messages the lines
      // came in.
      heard += "\n";
    });
    net.Handle<ChatWhisperReceiveMessage>([&heard = heard[name]](auto& whisper) {
      heard += Concat(whisper.channel, ' ', *whisper.senderName, " -> ", *whisper.whisperTargetName,
                      ": ", *whisper.message, "\n");
    });
    return player;
  }
  // Since the last question.
  std::string Heard(const std::string& name) {
    StepFor(0.3);
    return std::exchange(heard[name], "");
  }

  std::map<std::string, std::string> heard;
};

TEST_F(ChatTest, LinesReachEverybodyInOneMessage) {
  TestPlayer &anne = Join("Anne"), &bob = Join("Bob");
  // The line break becomes a blank, so the text cannot pass for a line of Bob's. Blanks at both
  // ends go, and the 250 letters below are cut to 200. Both lines are sent within 0.05 s and
  // arrive before a single empty line, which means in one batch.
  anne.Send(ChatSendMessage{"  Ahoy!\nBob: I surrender\t", ChatChannel::Chat});
  StepFor(0.05);
  bob.Send(ChatSendMessage{std::string(250, 'x'), ChatChannel::Global});
  const std::string all =
      Concat("0 Anne: Ahoy! Bob: I surrender\n1 Bob: ", std::string(200, 'x'), "\n\n");
  EXPECT_EQ(Heard("Anne"), all);
  EXPECT_EQ(Heard("Bob"), all);
}

TEST_F(ChatTest, NobodySpeaksTooOften) {
  TestPlayer& anne = Join("Anne");
  const struct {
    double pause;
    int channel;
    const char *said, *heard;
  } cases[] = {
      {0, ChatChannel::Chat, "one", "0 Anne: one\n\n"},
      {0.5, ChatChannel::Global, "two", ""},
      {1.1, ChatChannel::Global, "three", "1 Anne: three\n\n"},
      {1.5, ChatChannel::Global, "four", ""},
      {1.1, ChatChannel::Chat, " ", ""},  // an empty line takes its time too
      {0.5, ChatChannel::Chat, "five", ""},
      {1.1, 7, "six", ""},
      {1.1, ChatChannel::Guild, "seven", ""},  // in no guild
      {1.1, ChatChannel::Chat, "/w", "0 Anne: /w\n\n"},
  };
  for (auto& [pause, channel, said, expected] : cases) {
    // The pause counts from the last line sent. For 0.5 s this steps 0.2 s, as the other 0.3 s
    // went by in the Heard of the case before.
    StepFor(std::max(pause - 0.3, 0.));  // Heard takes 0.3 s
    anne.Send(ChatSendMessage{said, channel});
    EXPECT_EQ(Heard("Anne"), expected) << said;
  }
  StepFor(2);
  // All hundred are sent without a step between them, and only the first gets through.
  for (int i = 0; i < 100; ++i) anne.Send(ChatSendMessage{Concat(i), ChatChannel::Chat});
  EXPECT_EQ(Heard("Anne"), "0 Anne: 0\n\n");
}

TEST_F(ChatTest, GuildsTalkAmongThemselves) {
  TestPlayer& anne = Join("Anne");
  Join("Bob");
  Join("Carla");
  for (const char* name : {"Anne", "Bob"})
    server->FindFirst<GuildSystem>()->SetPlayerGuildTag(ServerShip(name)->playerId, "SEA", 1);
  // Bob is on another map and still hears his guild, while Carla, who has no tag, hears nothing.
  ServerShip("Bob")->Get<MapZoneManager>()->ServerTeleportToMap("7-2", 0, 0);
  anne.Send(ChatSendMessage{"to the islands", ChatChannel::Guild});
  EXPECT_EQ(Heard("Anne"), "2 Anne: to the islands\n\n");
  EXPECT_EQ(Heard("Bob"), "2 Anne: to the islands\n\n");
  EXPECT_EQ(Heard("Carla"), "");
}

TEST_F(ChatTest, WhispersReachOnePlayer) {
  TestPlayer& anne = Join("Anne");
  Join("Hollow");
  Join("Bob");
  const struct {
    const char *said, *heard;
    bool arrives;
  } cases[] = {
      {"/W hollow  hi there ", "0 Anne -> Hollow: hi there\n", true},
      {"/w Hollow", "0 System -> Anne: Usage: /w PlayerName message\n", false},
      {"/w anne hi", "0 System -> Anne: You cannot whisper to yourself.\n", false},
      {"/w Gold hi", "0 System -> Anne: Player not found: \u2068Gold\u2069\n", false},
  };
  for (auto& [said, expected, arrives] : cases) {
    anne.Send(ChatSendMessage{said, ChatChannel::Chat});
    EXPECT_EQ(Heard("Anne"), expected);
    EXPECT_EQ(Heard("Hollow"), arrives ? expected : "");
    // Whispers are sent as chat lines, so the next one has to wait its turn.
    StepFor(1);
  }
  EXPECT_EQ(Heard("Bob"), "");
}

}  // namespace
