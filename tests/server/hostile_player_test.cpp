/*
 * Hands a running game server 30,000 random packets in the name of one logged-in player and checks
 * that another player loses nothing by it. Each packet begins with a real packet kind and a ship
 * or message id, so that it gets some way into the server, and goes on with up to four random
 * values. The packets go straight to the transport's callback, past the player's own client. The
 * fixed seed makes the generator give the same sequence in each run.
 */
#include <random>

#include "net/session_messages.h"
#include "server/login_test.h"

namespace {
// A player whose program says whatever it likes.
class HostilePlayerTest : public GameServerTest {
 protected:
  // A value such as messages hold, ordinary or extreme.
  void AddNoise(Writer& out) {
    static const std::string texts[] = {
        "", "1-2", "bob", std::string(300, '%'), "' OR 1=1 -- ", "\xff\xfe\x80"};
    const bool coin = random() % 2;
    switch (random() % 7) {
      case 0:
        return out.Write(int32_t(random() % 200) - 20);
      case 1:
        return out.Write(coin ? INT32_MAX : INT32_MIN);
      case 2:
        return out.Write(coin ? float(random() % 100) - 50 : -3e38f);
      case 3:
        return out.Write(coin ? 1e308 : -1e-308);
      case 4:
        return out.Write(texts[random() % std::size(texts)]);
      case 5:
        return out.Write(random() % 1000);
      default:
        return out.WriteBytes(std::array{uint8_t(random()), uint8_t(random())});
    }
  }
  template <class... Messages>
  uint32_t AnyOf() {
    const uint32_t ids[] = {MessageType<Messages>::id...};
    return ids[random() % std::size(ids)];
  }

  std::minstd_rand random{7};
};

TEST_F(HostilePlayerTest, HarmsNobody) {
  LogIn("mallory");
  TestPlayer& bob = LogIn("bob");
  const Ref<Connection> mallory = *ServerShip("mallory")->Owner();
  const uint32_t ships[] = {ServerShip("mallory")->NetId(), ServerShip("bob")->NetId()};
  const int gold = Stored<int>("gold", "bob");
  NetServer::Current().messagesPerSecond = 1e6;  // he would be closed soon
  LogCapture log;
  Writer out;
  for (int round = 0; round < 30'000 && mallory; ++round) {
    out.Clear();
    // Three rounds in four are calls, and about one call in eight names Bob's ship, which is not
    // the sender's own.
    if (round % 4) {
      out.Write(PacketKind::Call);
      out.Write(ships[random() % 8 == 0]);
      out.Write(uint8_t(random() % 40));  // component
      out.Write(uint8_t(random() % 12));  // and its call
    } else {
      out.Write(PacketKind::Message);
      out.WriteFixed(
          AnyOf<NonceRequestMessage, LoginMessage, RegisterMessage, ResyncRequestMessage,
                RespawnRequestMessage, LogoutCancelMessage, ThinBotMoveMessage, PlayerRequest>());
    }
    for (uint32_t count = random() % 5; count > 0; --count) AddNoise(out);
    transport->onMessage(mallory->id, Channel::Reliable, out.Bytes());
    // With a step in every hundredth round the 30,000 packets take 300 steps, which is five
    // seconds of game time.
    if (round % 100 == 0) Step();
  }
  StepFor(1);
  EXPECT_TRUE(mallory);
  // Every line is about a message that could not be read: no handler has failed.
  for (auto& line : log.Lines()) EXPECT_NE(line.text.find("dropped"), line.text.npos) << line.text;
  EXPECT_TRUE(bob.IsConnected());
  EXPECT_TRUE(ServerShip("bob"));
  EXPECT_EQ(Stored<int>("gold", "bob"), gold);
  LogIn("carol");
}
}  // namespace
