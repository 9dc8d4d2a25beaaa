/*
 * Forwards bytes in a background thread between clients on a loopback port of its own and the
 * server's port on the same machine. A test connects through connectionString and steers the
 * thread by two atomics: isCut drops what is connected and turns newcomers away, next arms the
 * loss of one COMMIT. Forward polls the listener and both ends of each pair, passes readable ends
 * to ToServer or ToClient, and closes a pair when one of them returns false. The pairs and the
 * buffer belong to that thread until the destructor has joined it.
 */
#pragma once
#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "persistence/database_settings.h"

// A line to the database server that a test can break: all at once, or just as a COMMIT is on its
// way there or its answer on the way back.
class DatabaseLine {
 public:
  enum class Loss { Nothing, Commit, AnswerToCommit };

  explicit DatabaseLine(const std::string& server)
      : serverPort(uint16_t(DatabaseSettings(server).port)), listener(NewSocket()) {
    // Port 0 lets the kernel pick a free port, which getsockname reads back once the listener is
    // bound. It is appended to the server's string because the last of two equal keys counts.
    auto address = Local(0);
    socklen_t size = sizeof address;
    if (bind(listener, reinterpret_cast<sockaddr*>(&address), size) || listen(listener, 64))
      throw std::runtime_error("no port to listen on");
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    connectionString = server + ";Port=" + std::to_string(ntohs(address.sin_port));
    thread = std::thread([this] { Forward(); });
  }
  ~DatabaseLine() {
    // The thread uses the sockets until it has ended, so they are closed after the join.
    ending = true;
    thread.join();
    for (const auto& pair : pairs) Close(pair);
    close(listener);
  }

  std::string connectionString;
  std::atomic<bool> isCut = false;
  std::atomic<Loss> next = Loss::Nothing;  // back to Nothing once it has happened

 private:
  struct Pair {
    int client, server;
    bool loseAnswer = false;
  };

  // A program that the test starts would keep an inherited one open, and the database its locks.
  static int NewSocket() { return socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0); }
  static sockaddr_in Local(uint16_t port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(port);
    return address;
  }
  static void Close(const Pair& pair) {
    close(pair.client);
    close(pair.server);
  }

  void Forward() {
    while (!ending) {
      // The listener has index 0, so pair i has its client at 2 * i + 1 and its server at 2 * i +
      // 2. The pairs must keep their order until the loop is through, hence Accept comes last.
      std::vector<pollfd> sockets{{listener, POLLIN, 0}};
      for (const auto& pair : pairs) {
        sockets.push_back({pair.client, POLLIN, 0});
        sockets.push_back({pair.server, POLLIN, 0});
      }
      // Without traffic it still wakes after 5 ms, to notice isCut and ending.
      poll(sockets.data(), sockets.size(), 5);
      std::vector<Pair> kept;
      for (size_t i = 0; i < pairs.size(); ++i) {
        const bool open = !isCut && (!sockets[2 * i + 1].revents || ToServer(pairs[i])) &&
                          (!sockets[2 * i + 2].revents || ToClient(pairs[i]));
        if (open)
          kept.push_back(pairs[i]);
        else
          Close(pairs[i]);
      }
      pairs = std::move(kept);
      if (sockets[0].revents) Accept();
    }
  }

  void Accept() {
    Pair pair{accept4(listener, nullptr, nullptr, SOCK_CLOEXEC), NewSocket()};
    const auto address = Local(serverPort);
    if (isCut || connect(pair.server, reinterpret_cast<const sockaddr*>(&address), sizeof address))
      Close(pair);
    else
      pairs.push_back(pair);
  }

  bool ToServer(Pair& pair) {
    const auto size = recv(pair.client, buffer, sizeof buffer, 0);
    if (size <= 0) return false;
    if (next != Loss::Nothing && std::string_view(buffer, size_t(size)).ends_with("COMMIT")) {
      // The exchange disarms the loss. A lost COMMIT ends the pair before the server sees it; for
      // a lost answer it is sent on, and ToClient drops the pair when the answer arrives.
      if (next.exchange(Loss::Nothing) == Loss::Commit) return false;
      pair.loseAnswer = true;
    }
    return send(pair.server, buffer, size_t(size), MSG_NOSIGNAL) == size;
  }

  bool ToClient(Pair& pair) {
    const auto size = recv(pair.server, buffer, sizeof buffer, 0);
    return size > 0 && !pair.loseAnswer &&
           send(pair.client, buffer, size_t(size), MSG_NOSIGNAL) == size;
  }

  const uint16_t serverPort;
  const int listener;
  std::vector<Pair> pairs;
  char buffer[65536];
  std::atomic<bool> ending = false;
  std::thread thread;
};
