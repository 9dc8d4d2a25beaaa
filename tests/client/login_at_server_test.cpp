#include "client/shell/login_manager.h"
#include "client/shell/logout_disconnect_panel_ui.h"
#include "client/shell/saved_login_list.h"
#include "engine/input.h"
#include "engine/ui/input_field.h"
#include "engine/ui/text.h"
#include "server/login_test.h"

// The client's own screens in front of the real server.
class LoginAtServer : public GameServerTest {
 protected:
  void SetUp() override {
    GameServerTest::SetUp();
    if (IsSkipped()) return;
    client.emplace(WorldSetup{.headless = false});
    WorldScope scope(*client);
    NetClient::Current().makeTransport = [this] { return network.MakeClient(); };
    client->LoadScenes({"world", "client"});
    auto& saved = client->FindFirst<SavedLoginList>(true)->logins;
    saved.hasKeyring = [] { return true; };
    saved.recall = [](auto) { return std::string(); };
    saved.keep = [](auto, auto) {};
    saved.forget = [](auto) {};
    client->Step(0.1);
  }
  void TearDown() override {
    client.reset();
    GameServerTest::TearDown();
  }

  void WaitAtScreenUntil(auto&& condition) {
    WaitUntil([&] {
      client->Step(1 / 60.0);
      WorldScope scope(*client);
      return condition();
    });
  }
  void Wait(double seconds) {
    WaitAtScreenUntil([&, end = time + seconds] { return time >= end; });
  }
  void Type(const std::string& field, const std::string& text) {
    WorldScope scope(*client);
    client->FindAny(field)->Get<InputField>()->SetText(text);
  }
  void Click(const std::string& button) {
    WorldScope scope(*client);
    Input::Get().Click(client->FindAny(button)->Get<RectTransform>()->ScreenBounds().Center());
    client->Step(1 / 60.0);
  }
  std::string Status() {
    return client->FindAny("StatusiMesazhi")->GetBelow<Text>(true)->GetText();
  }

  std::optional<World> client;
};

TEST_F(LoginAtServer, NewPlayerSailsAndLeaves) {
  Click("Register");
  Type("EmriRegister", "anne");
  Type("EmailRegister", "anne@example.com");
  Type("PasswordRegister", "sea&salt");
  Type("ConfirmPasswordRegister", "sea&salt");
  Click("Create");
  WaitAtScreenUntil([&] { return Status() == "Registration successful! Now log in."; });
  Wait(4);
  Click("Login");
  WaitAtScreenUntil([] { return LoginManager::IsGameplayReady(); });
  ASSERT_TRUE(ServerShip("anne"));

  Click("Logout");
  WaitAtScreenUntil([&] { return client->FindFirst<LogoutDisconnectPanelUI>(); });
  EXPECT_FALSE(ServerShip("anne"));
}
