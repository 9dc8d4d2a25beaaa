/*
 * Plays an HTTP server for a single request, so that a client can be tested without a network. The
 * constructor opens the port and starts a thread that accepts one connection, reads the request,
 * answers with the given status and closes both sockets. A test needs to connect once, because the
 * destructor waits for that thread.
 */
#pragma once
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>

#include "engine/text.h"

// Answers one request on a free local port and keeps what it received.
class OneAnswer {
 public:
  explicit OneAnswer(std::string status) : socket(::socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    // The port in the address is still 0, which lets the system choose a free one; getsockname
    // then tells which.
    bind(socket, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
    // Listening starts before the thread does, so a client can connect as soon as the constructor
    // is done, even if accept hasn't been reached yet.
    listen(socket, 1);
    thread = std::jthread([this, status = std::move(status)] {
      int client = accept(socket, nullptr, nullptr);
      char buffer[4096];
      // The headers aren't parsed: the request counts as complete when it ends in "}", so it
      // should carry a JSON object as its body. Otherwise the loop waits until the client closes
      // its side.
      while (!received.ends_with("}")) {
        ssize_t count = read(client, buffer, sizeof buffer);
        if (count <= 0) break;
        received.append(buffer, size_t(count));
      }
      std::string answer = Concat("HTTP/1.1 ", status, "\r\nContent-Length: 2\r\n\r\nok");
      EXPECT_EQ(write(client, answer.data(), answer.size()), ssize_t(answer.size()));
      close(client);
      close(socket);
    });
  }

  int socket, port;
  // The thread writes to this without a lock, so read it only after the thread has been joined.
  std::string received;
  // Declared last and so destroyed first: it joins before the string that it writes to goes away.
  std::jthread thread;
};
