#pragma once
#include "net/transport.h"

// Joins servers and clients of one process without a network, on a clock given from outside. The
// same seed loses the same packets. It outlives its transports, and all stay on one thread.
class MemoryNetwork {
 public:
  explicit MemoryNetwork(std::function<double()> clock, uint32_t seed = 1);
  ~MemoryNetwork();

  std::unique_ptr<ServerTransport> MakeServer(int maxConnections = 500);
  std::unique_ptr<ClientTransport> MakeClient(KnownServers servers = {});

  // Seconds one way. Loss is the share of packets that do not arrive: reliable ones are sent again
  // and come later.
  double delay = 0, jitter = 0, loss = 0;

 private:
  friend class MemoryPacketHost;
  struct State;
  std::unique_ptr<State> state;
};
