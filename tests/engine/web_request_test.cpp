/*
 * Sends JSON over loopback to small servers made in the tests, then checks the bytes that arrive,
 * the error text that comes back, and that stuck requests leave the worker pool free. PostTo turns
 * the callback of PostJson into a plain return value by blocking on a promise; an empty string
 * stands for success.
 */
#include "engine/web_request.h"

#include <future>
#include <latch>

#include "engine/one_answer.h"
#include "engine/worker_pool.h"

static std::string PostTo(int port) {
  setenv("no_proxy", "127.0.0.1", 1);
  // The callback refers to this local, so the function must not return before the callback has
  // run; get() below sees to that.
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
  // The join comes before received is read, so that the server thread can no longer be writing to
  // it.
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

TEST(WebRequest, WebsiteThatNeverAnswersHoldsUpNoOtherWork) {
  const int website = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{.sin_family = AF_INET};
  socklen_t size = sizeof address;
  bind(website, reinterpret_cast<sockaddr*>(&address), size);
  getsockname(website, reinterpret_cast<sockaddr*>(&address), &size);
  // Nobody calls accept, but the backlog of 100 lets the system complete the 40 connections, so
  // the requests wait for an answer instead of failing to connect.
  listen(website, 100);
  setenv("no_proxy", "127.0.0.1", 1);
  std::latch broken(40);
  for (int i = 0; i < 40; ++i)
    PostJson({Concat("http://127.0.0.1:", ntohs(address.sin_port)), "{}", {}},
             [&](const std::string&) { broken.count_down(); });
  std::promise<void> login;
  Workers().Run([&] { login.set_value(); });
  EXPECT_EQ(login.get_future().wait_for(std::chrono::seconds(5)), std::future_status::ready);
  // Closing the listener breaks the waiting connections, and broken must outlive the 40 callbacks
  // that refer to it.
  close(website);
  broken.wait();
}

TEST(WebRequest, BrowserOpensWebAddressesOnly) {
  for (auto* address : {"", "file:///etc/passwd", "--help", "javascript:alert(1)", "http://a b"})
    EXPECT_FALSE(OpenInBrowser(address)) << address;
}
