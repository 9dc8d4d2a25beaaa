/*
 * Registers, logs in, chooses weapons and logs out through the client's screens, against the
 * server that the base fixture runs. The client is a World of its own, stepped by hand inside the
 * fixture's waiting loop, and code that reads its objects enters it through a WorldScope. Register
 * has to come before the first LogIn, and LogIn before anything that needs a ship.
 */
#include "client/hud/ammo_selection_ui.h"
#include "client/hud/harpoon_selection_ui.h"
#include "client/shell/login_manager.h"
#include "client/shell/logout_disconnect_panel_ui.h"
#include "client/shell/saved_login_list.h"
#include "combat/harpoon_attack_system.h"
#include "combat/npc_click_attack.h"
#include "engine/input.h"
#include "engine/ui/input_field.h"
#include "engine/ui/text.h"
#include "player/player_inventory.h"
#include "server/login_test.h"

// The client's own screens in front of the real server.
class LoginAtServer : public GameServerTest {
 protected:
  void SetUp() override {
    GameServerTest::SetUp();
    // The base may skip the test, and then there is no server to put a client in front of.
    if (!IsSkipped()) StartClient();
  }
  void TearDown() override {
    // The client goes first, because its transport was made by the network of the base fixture.
    client.reset();
    GameServerTest::TearDown();
  }

  // On a computer on which nobody has played before.
  void StartClient() {
    // emplace destroys a former world before it makes the new one, so a second call starts a
    // client afresh.
    client.emplace(WorldSetup{.headless = false});
    WorldScope scope(*client);
    NetClient::Current().makeTransport = [this] { return network.MakeClient(); };
    client->LoadScenes({"world", "client"});
    auto& saved = client->FindFirst<SavedLoginList>(true)->logins;
    // These stand in for the computer's keyring: it seems to be there, but keeps nothing and
    // recalls an empty password.
    saved.hasKeyring = [] { return true; };
    saved.recall = [](auto) { return std::string(); };
    saved.keep = [](auto, auto) {};
    saved.forget = [](auto) {};
    client->Step(0.1);
  }

  void WaitAtScreenUntil(auto&& condition) {
    WaitUntil([&] {
      client->Step(1 / 60.0);
      WorldScope scope(*client);
      return condition();
    });
  }
  void Wait(double seconds) {
    // The end is worked out once, when the lambda is made, so it stays put while time moves on.
    WaitAtScreenUntil([&, end = time + seconds] { return time >= end; });
  }
  void Type(const std::string& field, const std::string& text) {
    WorldScope scope(*client);
    client->FindAny(field)->Get<InputField>()->SetText(text);
  }
  void Click(const std::string& button) {
    WorldScope scope(*client);
    // The click goes to a point on the screen, as a real pointer's would, and not straight to the
    // button.
    Input::Get().Click(client->FindAny(button)->Get<RectTransform>()->ScreenBounds().Center());
    client->Step(1 / 60.0);
  }
  std::string Status() {
    return client->FindAny("StatusiMesazhi")->GetBelow<Text>(true)->GetText();
  }

  void Register() {
    Click("Register");
    Type("EmriRegister", "anne");
    Type("EmailRegister", "anne@example.com");
    Type("PasswordRegister", "sea&salt");
    Type("ConfirmPasswordRegister", "sea&salt");
    Click("Create");
    WaitAtScreenUntil([&] { return Status() == "Registration successful! Now log in."; });
    // Attempts are spaced by some seconds, so this keeps the click in LogIn from being held back.
    Wait(4);
  }
  void LogIn() {
    Type("EmriLogin", "anne");
    Type("PasswordiLogin", "sea&salt");
    Click("Login");
    WaitAtScreenUntil([] { return LoginManager::IsGameplayReady(); });
  }
  void LogOut() {
    Click("Logout");
    WaitAtScreenUntil([&] { return client->FindFirst<LogoutDisconnectPanelUI>(); });
  }

  std::optional<World> client;
};

TEST_F(LoginAtServer, NewPlayerSailsAndLeaves) {
  Register();
  LogIn();
  ASSERT_TRUE(ServerShip("anne"));
  LogOut();
  // No wait comes before this: the ship has to be gone by the time the client shows its logout
  // panel.
  EXPECT_FALSE(ServerShip("anne"));
}

TEST_F(LoginAtServer, TheChosenWeaponsStayChosen) {
  const auto weapons = [&] {
    WorldScope scope(*client);
    const NetIdentity& ship = *LocalPlayer();
    return ship.Get<AmmoSelectionUI>()->Chosen() + " " + ship.Get<HarpoonSelectionUI>()->Chosen();
  };
  Register();
  LogIn();
  auto& bag = *ServerShip("anne")->Get<PlayerInventory>();
  for (const char* ammo : {"ammo_hollow", "ammo_explosive", "ammo_flares"}) bag.AddAmmo(ammo, 100);
  for (const char* harpoon : {"harpoon_wooden", "harpoon_steel"}) bag.AddHarpoon(harpoon, 100);
  Wait(1);
  // Nothing was chosen by hand so far, so the first of each list stands selected.
  EXPECT_EQ(weapons(), "ammo_hollow harpoon_wooden");
  {
    WorldScope scope(*client);
    LocalPlayer()->Get<AmmoSelectionUI>()->Choose("ammo_flares");
    LocalPlayer()->Get<HarpoonSelectionUI>()->Choose("harpoon_steel");
  }
  // The choice needs time to reach the server before the logout.
  Wait(1);
  LogOut();
  // Server and client both start anew, so the choice has to come back from what was stored, not
  // from a running world.
  StopServer();
  StartServer();
  StartClient();
  LogIn();
  Wait(1);
  EXPECT_EQ(weapons(), "ammo_flares harpoon_steel");
  EXPECT_EQ(client->settings.GetString("ammo_hotbar_0"), "ammo_flares");
  EXPECT_EQ(client->settings.GetString("ammo_hotbar_1"), "harpoon_steel");
  // The server's own record has to agree with what the client shows.
  EXPECT_EQ(ServerShip("anne")->Get<NpcClickAttack>()->savedAmmoId, "ammo_flares");
  EXPECT_EQ(ServerShip("anne")->Get<HarpoonAttackSystem>()->savedHarpoonId, "harpoon_steel");
}
