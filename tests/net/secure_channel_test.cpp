/*
 * Runs both ends of an encrypted channel in one process: what one SecureChannel gives from
 * NextPacket is handed to Receive of the other, and NextMessage then yields what came through.
 * Three carries, from the client, the server and the client again, open a pair, after which
 * messages can travel. A refused packet shows as a WireError. The last test needs no channel and
 * checks how a ServerKey is created in a file and read back.
 */
#include "net/secure_channel.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <random>

namespace {
using Bytes = std::vector<uint8_t>;

Bytes ToBytes(std::string_view text) { return {text.begin(), text.end()}; }

// Moves packets from one end to the other and returns the messages that come out.
std::vector<Bytes> Carry(SecureChannel& from, SecureChannel& to,
                         Channel channel = Channel::Reliable, std::vector<Bytes>* seen = nullptr) {
  std::vector<Bytes> messages;
  // The inner loop takes as many messages as the packet completed, none included. A WireError from
  // Receive passes through to the caller, as the test of the impostor expects.
  while (auto packet = from.NextPacket(channel)) {
    if (seen) seen->emplace_back(packet->begin(), packet->end());
    to.Receive(channel, *packet);
    while (auto message = to.NextMessage(channel))
      messages.emplace_back(message->begin(), message->end());
  }
  return messages;
}

struct Pair {
  ServerKey key = ServerKey::Generate();
  SecureChannel server{key}, client;

  Pair() {
    Carry(client, server);
    Carry(server, client);
    Carry(client, server);
  }
};
}  // namespace

TEST(SecureChannel, CarriesMessagesThatNobodyElseCanRead) {
  Pair ends;
  ASSERT_TRUE(ends.client.IsOpen() && ends.server.IsOpen());
  EXPECT_EQ(ends.client.PublicKey(), ends.key.publicPart);

  // The empty message must come out as a message of its own, and the run of sevens gives the
  // search below a pattern to look for.
  std::vector<Bytes> sent = {ToBytes("secret"), {}, Bytes(200'000, 7)}, wire;
  for (auto& message : sent) ends.client.Send(Channel::Reliable, message);
  ends.client.SendClose("secret reason");
  EXPECT_EQ(Carry(ends.client, ends.server, Channel::Reliable, &wire), sent);
  EXPECT_EQ(ends.server.CloseReason(), "secret reason");
  for (auto& packet : wire) {
    EXPECT_EQ(std::ranges::search(packet, ToBytes("secret")).size(), 0u);
    EXPECT_EQ(std::ranges::search(packet, Bytes(8, 7)).size(), 0u);
  }

  Bytes large(5'000'000, 3);
  ends.server.Send(Channel::Reliable, large);
  EXPECT_EQ(Carry(ends.server, ends.client), std::vector<Bytes>{large});
  EXPECT_THROW(ends.client.Send(Channel::Reliable, large), WireError);
}

TEST(SecureChannel, UnreliablePacketsMayComeInAnyOrderButOnce) {
  Pair ends;
  std::vector<Bytes> packets;
  for (uint8_t i = 0; i < 100; ++i) {
    ends.client.Send(Channel::Unreliable, Bytes{i});
    auto packet = *ends.client.NextPacket(Channel::Unreliable);
    packets.emplace_back(packet.begin(), packet.end());
  }
  struct Case {
    uint8_t packet;
    bool accepted;
  };
  // Numbers are accepted up to 63 behind the highest so far. After 80, packet 17 is still taken
  // (80 - 17 = 63), while 16 is refused though it never came before (80 - 16 = 64). What was taken
  // once is refused the second time.
  for (auto [packet, accepted] : {Case{1, true},
                                  {0, true},
                                  {1, false},
                                  {80, true},
                                  {79, true},
                                  {80, false},
                                  {17, true},
                                  {17, false},
                                  {16, false},
                                  {99, true}}) {
    SCOPED_TRACE(int(packet));
    if (accepted) {
      ends.server.Receive(Channel::Unreliable, packets[packet]);
      EXPECT_EQ(ends.server.NextMessage(Channel::Unreliable)->front(), packet);
    } else {
      EXPECT_THROW(ends.server.Receive(Channel::Unreliable, packets[packet]), WireError);
    }
    EXPECT_FALSE(ends.server.NextMessage(Channel::Unreliable));
  }
}

TEST(SecureChannel, AServerWithoutTheLongTermKeyCannotOpen) {
  ServerKey real = ServerKey::Generate(), impostor = ServerKey::Generate();
  // It shows the right public part with a secret part that doesn't belong to it; the client
  // notices when the server's answer arrives.
  impostor.publicPart = real.publicPart;
  SecureChannel server(impostor), client;
  Carry(client, server);
  EXPECT_THROW(Carry(server, client), WireError);
  EXPECT_FALSE(client.IsOpen());
}

TEST(SecureChannel, SurvivesRandomAndMutatedPackets) {
  std::mt19937 random(2);
  ServerKey key = ServerKey::Generate();
  for (int round = 0; round < 1500; ++round) {
    // The packets of an honest opening and conversation; one of them is spoilt.
    SecureChannel server(key), client;
    // Five carries follow, each with one packet at most. Numbers 0 to 2 spoil the opening, 3 and 4
    // a message.
    int spoilt = random() % 5, step = 0;
    auto carry = [&](SecureChannel& from, SecureChannel& to, Channel channel) {
      auto next = from.NextPacket(channel);
      if (!next) return;
      Bytes packet(next->begin(), next->end());
      if (step++ == spoilt) {
        // A third of the time the packet is cut, a third it is filled with noise, and a third one
        // byte changes. The xor value is 1 to 255, never 0, so that byte surely differs.
        if (random() % 3 == 0)
          packet.resize(random() % (packet.size() + 1));
        else if (random() % 2 == 0)
          std::ranges::generate(packet, std::ref(random));
        else
          packet[random() % packet.size()] ^= uint8_t(1 + random() % 255);
      }
      to.Receive(channel, packet);
      while (auto message = to.NextMessage(channel)) EXPECT_EQ(*message->data(), 'x');
    };
    try {
      carry(client, server, Channel::Reliable);
      carry(server, client, Channel::Reliable);
      carry(client, server, Channel::Reliable);
      client.Send(Channel::Reliable, ToBytes("x marks the spot"));
      client.Send(Channel::Unreliable, ToBytes("x marks the spot"));
      carry(client, server, Channel::Unreliable);
      carry(client, server, Channel::Reliable);
    } catch (const WireError&) {
    }
  }
}

TEST(SecureChannel, KeepsTheServerKeyInAPrivateFile) {
  std::string file = testing::TempDir() + "server_key_test" + std::to_string(getpid());
  std::filesystem::remove(file);
  // Initialised from left to right: the first Load finds no file and creates it, the second reads
  // it.
  ServerKey created = ServerKey::Load(file), loaded = ServerKey::Load(file);
  EXPECT_EQ(created.publicPart, loaded.publicPart);
  EXPECT_EQ(created.secretPart, loaded.secretPart);
  struct stat status;
  stat(file.c_str(), &status);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
  std::ofstream(file) << "short";
  EXPECT_THROW(ServerKey::Load(file), std::runtime_error);
  EXPECT_THROW(ServerKey::Load("/nowhere/key"), std::runtime_error);
  std::filesystem::remove(file);
}
