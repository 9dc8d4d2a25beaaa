#pragma once
#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>
#include <unordered_set>

#include "net/secure_endpoint.h"

// A server over any packet host. With a thread of its own the network is served whatever the
// program does; the two sides only swap queues.
class SecureServerTransport : public ServerTransport {
 public:
  struct Parts {
    std::function<std::unique_ptr<PacketHost>()> makeHost;
    std::function<ServerKey()> loadKey;
    int maxConnections;
    bool hasThread;
  };

  explicit SecureServerTransport(Parts parts) : parts(std::move(parts)) {}
  ~SecureServerTransport() override;

  void Start(const std::string& address, uint16_t port) override;
  void Stop(const std::string& reason) override;
  uint16_t Port() const override { return port; }
  void Poll() override;
  void Flush() override;
  using ServerTransport::Send;
  void Send(std::span<const ConnectionId> receivers, Channel channel, Message message) override;
  void Close(ConnectionId connection, const std::string& reason) override;
  bool IsOpen(ConnectionId connection) const override { return open.contains(connection); }

 private:
  struct Closed {
    ConnectionId connection;
    std::string reason;
  };

  void Exchange();  // on the thread, if there is one
  void Serve();
  void TellClosed();

  Parts parts;
  ServerKey key;
  uint16_t port = 0;
  std::unordered_set<ConnectionId> open;
  std::vector<Closed> closed;      // by the program, which has not heard of it yet
  EventQueue written, delivering;  // the program's

  std::mutex mutex;
  std::condition_variable wake;
  EventQueue toNetwork, toProgram;  // under the mutex
  bool isStopping = false;          // under the mutex

  std::optional<SecureEndpoint> endpoint;  // the thread's, like what follows
  EventQueue sending, arrived;
  std::thread thread;
};
