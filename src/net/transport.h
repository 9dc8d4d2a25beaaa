#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

// Moves messages between a server and its clients and knows nothing of what they say.
//
// Whatever is sent waits until Flush, at the end of the frame, and leaves encrypted in as few
// packets as possible. Whatever has arrived is delivered by Poll, through the functions that the
// program has installed. These may send, close any connection and connect anew.

// Unique for the process and never used again. 0 is no connection.
using ConnectionId = uint32_t;

enum class Channel : uint8_t {
  Reliable,   // everything arrives, in order
  Unreliable  // may be lost or overtaken; for small messages
};

class ServerTransport {
 public:
  using Message = std::span<const uint8_t>;  // valid during the call

  virtual ~ServerTransport() = default;  // stops without a word to the program

  std::function<void(ConnectionId, const std::string& address)> onOpen;
  std::function<void(ConnectionId, Channel, Message)> onMessage;
  // Follows every onOpen once, whoever closed.
  std::function<void(ConnectionId, const std::string& reason)> onClose;

  // Throws a std::runtime_error whose text tells the user why the server cannot be reached there.
  // Port 0 takes any free one.
  virtual void Start(const std::string& address, uint16_t port) = 0;
  // Delivers what was sent, then closes all connections. Waits for slow ones, for 15 s.
  virtual void Stop(const std::string& reason) = 0;
  virtual uint16_t Port() const = 0;  // 0 while stopped

  virtual void Poll() = 0;
  virtual void Flush() = 0;

  // Does nothing for a closed connection.
  virtual void Send(std::span<const ConnectionId> receivers, Channel channel, Message message) = 0;
  void Send(ConnectionId receiver, Channel channel, Message message) {
    Send(std::span(&receiver, 1), channel, message);
  }
  // What was sent before still arrives, then the reason. onClose follows with the next Poll.
  virtual void Close(ConnectionId connection, const std::string& reason) = 0;
  virtual bool IsOpen(ConnectionId connection) const = 0;
};

class ClientTransport {
 public:
  using Message = std::span<const uint8_t>;

  virtual ~ClientTransport() = default;  // delivers what was sent, for a second at most

  std::function<void()> onOpen;
  std::function<void(Channel, Message)> onMessage;
  // Follows every Connect once. Without an onOpen before it, there was no connection; a full server
  // opens and closes with its reason. The reason is for the player, and empty if nobody gave one.
  std::function<void(const std::string& reason)> onClose;

  // Leaves the present server, if any. The attempt may take ten seconds.
  virtual void Connect(const std::string& host, uint16_t port) = 0;
  // What was sent before still arrives. onClose follows with the next Poll.
  virtual void Disconnect() = 0;

  virtual void Poll() = 0;
  virtual void Flush() = 0;
  virtual void Send(Channel channel, Message message) = 0;  // does nothing while not connected

  virtual bool IsActive() const = 0;  // connecting or connected
  virtual bool IsConnected() const = 0;
  virtual double RoundTripTime() const = 0;    // seconds
  virtual uint64_t BytesReceived() const = 0;  // in packets, since it was made
};

// What a client knows of the keys of servers. A key seen for the first time is remembered, and a
// server that shows another one later is refused.
struct KnownServers {
  std::function<std::string(const std::string& server)> get;  // by "host:port"; empty = unknown
  std::function<void(const std::string& server, const std::string& key)> set;
};

// Over the network. The server answers on a thread of its own, so a program that is busy for many
// seconds loses nobody. Its key is kept in `keyFile`, which is created when missing.
std::unique_ptr<ServerTransport> MakeServerTransport(const std::string& keyFile,
                                                     int maxConnections = 500);
std::unique_ptr<ClientTransport> MakeClientTransport(KnownServers servers = {});
