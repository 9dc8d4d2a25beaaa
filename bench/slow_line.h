/*
 * Relays UDP datagrams between a client and a server over loopback, and makes each direction slow,
 * late and lossy. The constructor binds one socket for each end and starts a thread that runs
 * Carry() until the destructor. What comes in at one socket waits in the queue of its direction
 * and leaves through the other. The client's address is learned from its own datagrams, so the
 * client has to speak first.
 */
#pragma once
#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <deque>
#include <random>
#include <thread>
#include <vector>

#include "engine/clock.h"

// A phone's line to the server on this machine, for one client: it connects to Port() instead.
class SlowLine {
 public:
  static constexpr double bytesPerSecond = 30'000, delay = 0.15, loss = 0.03;  // each way

  explicit SlowLine(int serverPort) {
    for (const End end : {Client, Server}) {
      // Bound to port 0, each socket gets a free port from the system, and Port() asks for the
      // client's.
      sockets[end] = socket(AF_INET, SOCK_DGRAM, 0);
      addresses[end] = AddressOf(0);
      bind(sockets[end], reinterpret_cast<sockaddr*>(&addresses[end]), sizeof(sockaddr_in));
    }
    addresses[Server] = AddressOf(serverPort);
    thread = std::jthread([this](std::stop_token stop) { Carry(stop); });
  }
  ~SlowLine() {
    // Assigning an empty jthread asks the old one to stop and joins it, so Carry() no longer uses
    // the sockets when they close.
    thread = {};
    for (const int each : sockets) close(each);
  }

  int Port() const {
    sockaddr_in address;
    socklen_t size = sizeof address;
    getsockname(sockets[Client], reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
  }

 private:
  enum End { Client, Server };
  struct Datagram {
    double arrival;
    std::vector<char> data;
  };
  struct Way {
    double free = 0;  // when the last datagram has left
    std::deque<Datagram> datagrams;
  };

  static sockaddr_in AddressOf(int port) {
    return {.sin_family = AF_INET,
            .sin_port = htons(uint16_t(port)),
            .sin_addr = {htonl(INADDR_LOOPBACK)},
            .sin_zero = {}};
  }

  void Carry(const std::stop_token& stop) {
    const Stopwatch watch;
    std::mt19937 random(1);
    Way ways[2];  // by where they begin
    char data[65536];
    while (!stop.stop_requested()) {
      pollfd waiting[] = {{sockets[Client], POLLIN, 0}, {sockets[Server], POLLIN, 0}};
      // Waits a millisecond at most, since queued datagrams fall due and a stop may come while
      // nothing arrives.
      poll(waiting, 2, 1);
      const double now = watch.Seconds();
      for (const End from : {Client, Server}) {
        Way& way = ways[from];
        sockaddr_in sender;
        socklen_t size = sizeof sender;
        for (ssize_t length;
             (length = recvfrom(sockets[from], data, sizeof data, MSG_DONTWAIT,
                                reinterpret_cast<sockaddr*>(&sender), &size)) > 0;) {
          if (from == Client) addresses[Client] = sender;
          // At 30,000 bytes a second 1500 bytes take 0.05 s. Two such that come together leave
          // after 0.05 and 0.10 s and arrive after 0.20 and 0.25 s.
          way.free = std::max(way.free, now) + double(length) / bytesPerSecond;
          // A lost datagram has already used its time on the line.
          if (random() < loss * 4294967296.0) continue;
          way.datagrams.push_back({way.free + delay, {data, data + length}});
        }
        const End to = from == Client ? Server : Client;
        // free never goes back and the delay is constant, so the front is the next to arrive.
        for (; !way.datagrams.empty() && way.datagrams.front().arrival <= now;
             way.datagrams.pop_front()) {
          const auto& sent = way.datagrams.front().data;
          sendto(sockets[to], sent.data(), sent.size(), 0,
                 reinterpret_cast<sockaddr*>(&addresses[to]), sizeof(sockaddr_in));
        }
      }
    }
  }

  int sockets[2];
  sockaddr_in addresses[2];  // of those at the ends
  std::jthread thread;
};
