#include "server/login_test.h"

TEST_F(LoginTest, PlayerRegistersAndComesIntoTheWorld) {
  TestPlayer& bob = Connect();
  bob.Send(RegisterMessage{"bob", ToHex(Sha256("secret")), ""});
  WaitUntil([&] { return !bob.answers.empty(); });
  EXPECT_EQ(bob.answers[0], "Registration successful! Now log in.");
  SendLogin(bob, "bob");
  WaitUntil([&] { return bob.readyCount > 0; });
  EXPECT_TRUE(bob.WasTold("Login successful!"));
  for (auto& s : bob.statuses) printf("%s\n", s.c_str());
  EXPECT_TRUE(std::is_sorted(bob.progress.begin(), bob.progress.end()));
  ASSERT_TRUE(bob.Ship());
  EXPECT_EQ(bob.Ship()->playerName, "bob");
}
