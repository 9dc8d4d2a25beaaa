#include "engine/web_request.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <future>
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
    bind(socket, reinterpret_cast<sockaddr*>(&address), size);
    getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
    listen(socket, 1);
    thread = std::jthread([this, status = std::move(status)] {
      int client = accept(socket, nullptr, nullptr);
      char buffer[4096];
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
  std::string received;
  std::jthread thread;
};

static std::string PostTo(int port) {
  setenv("no_proxy", "127.0.0.1", 1);
  std::promise<std::string> result;
  PostJson({Concat("http://127.0.0.1:", port, "/verify"),
            "{\"player_id\":7}",
            {"X-Internal-Token: abc", "X-Evil: a\r\nX-Smuggled: b"}},
           [&](std::string error) { result.set_value(error); });
  return result.get_future().get();
}

TEST(WebRequest, PostsJsonAndTellsFailures) {
  OneAnswer good("200 OK");
  EXPECT_EQ(PostTo(good.port), "");
  good.thread.join();
  EXPECT_TRUE(good.received.starts_with("POST /verify HTTP/1.1\r\n")) << good.received;
  EXPECT_TRUE(good.received.ends_with("\r\n\r\n{\"player_id\":7}")) << good.received;
  EXPECT_TRUE(ContainsIgnoreCase(good.received, "\r\nContent-Type: application/json\r\n"));
  EXPECT_TRUE(ContainsIgnoreCase(good.received, "\r\nX-Internal-Token: abc\r\n"));
  EXPECT_FALSE(ContainsIgnoreCase(good.received, "Smuggled"));

  OneAnswer bad("500 Broken");
  EXPECT_EQ(PostTo(bad.port), "the server answered 500");
  bad.thread.join();
  EXPECT_NE(PostTo(bad.port), "");  // nobody listens any more
}

TEST(WebRequest, BrowserOpensWebAddressesOnly) {
  for (auto* address : {"", "file:///etc/passwd", "--help", "javascript:alert(1)", "http://a b"})
    EXPECT_FALSE(OpenInBrowser(address)) << address;
}
