#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "net/transport.h"
#include "net/wire.h"

using Key = std::array<uint8_t, 32>;

// The long-term key by which clients recognise a server.
struct ServerKey {
  Key publicPart, secretPart;

  static ServerKey Generate();
  // Creates the file, readable by its owner only, when it is missing. Throws std::runtime_error.
  static ServerKey Load(const std::string& file);
};

// One end of a connection: turns messages into packets that nobody else can read, and back.
//
// The client opens with a key made for this connection. The server answers with another one and
// proves that it has the long-term key. Each direction then has a secret of its own, which nobody
// can find out later, not even with the long-term key. Reliable messages are one stream, cut into
// packets where it suits; each unreliable message is a packet.
class SecureChannel {
 public:
  using Bytes = std::span<const uint8_t>;

  static constexpr size_t longestFromClient = 256 * 1024, longestFromServer = 16 * 1024 * 1024;
  static constexpr size_t longestPacket = 32 * 1024;

  // Throws a WireError for a message that Send would refuse.
  static void CheckSize(Channel channel, size_t size, bool fromClient);

  SecureChannel();                               // a client's end
  explicit SecureChannel(const ServerKey& key);  // a server's end; the key must outlive it

  bool IsOpen() const { return isOpen; }
  // The server's public key, for a client to check once the channel is open.
  const Key& PublicKey() const { return serverKey; }

  void Send(Channel channel, Bytes message);
  // The last thing that the other side hears.
  void SendClose(const std::string& reason);
  // Bytes that wait to leave, without the longest message: that one may take its time.
  size_t Backlog() const;
  // The next packet to put on the way, valid until the next call; none when everything was sent.
  std::optional<Bytes> NextPacket(Channel channel);

  // Throws a WireError for a packet that an honest other side cannot have sent. A reliable one
  // means that the connection is beyond repair.
  void Receive(Channel channel, Bytes packet);
  // The next message among those received, valid until the next Receive.
  std::optional<Bytes> NextMessage(Channel channel);
  // Set once the other side has closed.
  const std::optional<std::string>& CloseReason() const { return closeReason; }

 private:
  struct Outgoing {
    uint64_t packets = 0;
    std::vector<uint8_t> messages;
    size_t sent = 0;  // bytes of them
    size_t longest = 0, longestEnd = 0;  // of those that wait
  };
  struct Incoming {
    uint64_t packets = 0;
    std::vector<uint8_t> messages;
    size_t taken = 0;  // bytes of them
  };

  void AnswerHello(Bytes hello);
  void ReadAnswer(Bytes answer);
  void AgreeOnSecrets(const Key& longTermShared, const Key& ephemeralShared, const Key& clientKey,
                      const Key& answerKey);
  void Seal(Channel channel, Bytes content);
  void Unseal(Channel channel, Bytes sealed);
  void RefuseReplay(uint64_t number);

  const ServerKey* ownKey = nullptr;  // none on a client's end
  Key serverKey{}, ephemeralPublic{}, ephemeralSecret{};
  Key sendSecret{}, receiveSecret{};
  bool isOpen = false, hasSecrets = false;
  std::array<Outgoing, 2> outgoing;  // by channel
  std::array<Incoming, 2> incoming;
  uint64_t lately = 0;  // a bit for each of the last 64 unreliable packets that came, newest lowest
  Writer length;        // of the message that is sent
  std::vector<uint8_t> packet;
  bool opensWithPacket = false;  // `packet` belongs to the opening and leaves before anything else
  bool otherSideCloses = false;
  std::optional<std::string> closeReason;
};
