/*
 * Tests the login screen and the session behind it, with the player's world and a server both run
 * by Harbour. A test clicks and types as the player, lets the server answer through Say, and then
 * compares the screen with Heard, which gives the requests that arrived since it was last asked.
 * Time moves when a test steps, so waits such as StepFor(4) are exact parts of a case. Attempts to
 * log in are spaced, which is why many cases end with a pause.
 */
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "client/hud/action_bar.h"
#include "client/hud/notices.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/localization_manager.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/ui/ui.h"
#include "harbour.h"

namespace {

class LoginScreenTest : public testing::Test, protected Harbour {
 protected:
  // The player can try again, and reads this.
  void ExpectUsableLogin(const std::string& status) {
    // These have to hold together: a login panel that returns while the loading panel, a locked
    // button or the old ship remains would leave the player stuck.
    EXPECT_EQ(Status(), status);
    EXPECT_TRUE(IsShown("LOGIN/REGISTERSYSTEM"));
    EXPECT_FALSE(IsShown("LoginLoadingPanel"));
    EXPECT_TRUE(Element("Login").Get<Button>()->IsInteractable());
    EXPECT_FALSE(LoginManager::IsGameplayReady());
    EXPECT_EQ(LocalPlayer(), nullptr);
  }
  bool IsShipVisible() {
    // Needs a local player, so it can be asked only after the login was accepted.
    return LocalPlayer()->GetObject().GetBelow<SpriteRenderer>()->IsEnabled();
  }
};

TEST_F(LoginScreenTest, LeadsThroughTheLoadingScreenIntoTheWorld) {
  PressLogin("Anne", "sea&salt");
  EXPECT_EQ(Heard(), "nonce for Anne, login of Anne");
  EXPECT_EQ(*login.baseHash, LoginManager::ComputeSHA256("sea&salt"));
  // The challenge hash is taken over the text of the base hash with 5a17 behind it, so it can be
  // made without the password itself.
  EXPECT_EQ(*login.challengeHash, LoginManager::ComputeSHA256(*login.baseHash + "5a17"));
  Say(LoadingProgressMessage{0.05f, "In queue: 2 / 2"});
  EXPECT_EQ(Status(), "In queue: 2 / 2");

  // The login runs at 60 frames; the player's own cap applies once he is in the world, as the last
  // line checks.
  EXPECT_EQ(player.targetFrameRate, 60);
  AcceptLogin();
  const double shownAt = time;
  EXPECT_FALSE(IsShown("LOGIN/REGISTERSYSTEM"));
  std::string stages;
  const auto watch = [&](double seconds) {
    // Steps until the time is up or the loading screen has gone, whichever comes first, and the
    // ship has to stay hidden all the while.
    for (double end = time + seconds; time < end; Step()) {
      if (!LoginManager::IsLoginLoadingScreenVisible()) return;
      EXPECT_FALSE(IsShipVisible());
      const std::string stage = TextOf("PercentText") + " ";
      // A stage stays for many frames but is noted once: 10%, 10%, 20% gives "10% 20% ".
      if (!stages.ends_with(stage)) stages += stage;
    }
  };
  Say(LoadingProgressMessage{1, "Ready!"});  // says so too early
  watch(2.5);
  // Neither the early "Ready!" nor the time spent takes the bar past 80%; that needs
  // PlayerDataReadyMessage.
  EXPECT_EQ(stages, "10% 20% 40% 60% 80% ");
  // A late, smaller share must not move the bar back, so no second 20% may turn up below.
  Say(LoadingProgressMessage{0.2f, "Late news"});
  Say(PlayerDataReadyMessage{});
  watch(10);
  EXPECT_EQ(stages, "10% 20% 40% 60% 80% 99% ");
  // The watch of 10 seconds ends early: 2.5 seconds went by before the data was ready, and about
  // half a second follows.
  EXPECT_NEAR(time - shownAt, 3, 0.1);
  EXPECT_TRUE(IsShipVisible());
  EXPECT_TRUE(IsShown("Logout"));
  EXPECT_TRUE(LoginManager::IsGameplayReady());
  EXPECT_EQ(player.targetFrameRate, GameKeybinds::Get().FPSCap);
}

TEST_F(LoginScreenTest, EveryLostConnectionLeadsBackToTheLogin) {
  // This is told when a connection breaks before the login is accepted; the other text is for a
  // server that can't be reached or that goes away after accepting.
  const char* const lost = "Cannot login. Wrong game version or server closed the connection.";
  const char* const gone = "Unable to connect to server!";
  struct {
    const char* when;
    std::function<void()> act;
    const char* status;
  } cases[] = {
      {"nobody there", [&] { StopServer(), PressLogin(), StepFor(11); }, gone},
      {"before the nonce", [&] { answersNonce = false, PressLogin(); }, lost},
      {"before the reply to a login", [&] { PressLogin(); }, lost},
      {"while loading", [&] { PressLogin(), AcceptLogin(); }, gone},
      {"at sea", [&] { EnterWorld(); }, gone},
  };
  for (auto& [when, act, status] : cases) {
    SCOPED_TRACE(when);
    // The second case turns this off, and the later ones need the nonce again.
    answersNonce = true;
    act();
    StopServer();
    StepFor(0.5);
    ExpectUsableLogin(status);
    StartServer();
    // The server that was just started has its own port, and the client still holds the former
    // one.
    player.FindFirst<NetworkManager>()->port = port;
    StepFor(4);  // between two attempts
  }
}

TEST_F(LoginScreenTest, AServerWithAnotherKeyIsNotTrusted) {
  NetClient::Current().makeTransport = [this] {
    // Any key looked up is "another", so the one the server shows can't match it.
    return network.MakeClient({.get = [](auto&) { return "another"; }});
  };
  PressLogin();
  StepFor(0.5);
  ExpectUsableLogin(
      "The server's key has changed. Somebody may be posing as this server: ask its operator.");
  // Not even the request for a nonce arrived, so the key is checked before the player's name goes
  // out.
  EXPECT_EQ(Heard(), "");
}

TEST_F(LoginScreenTest, TakesALoginFromTheKeyboard) {
  Click("EmriLogin");
  Input::Get().Type("Anne");
  Input::Get().Press(Key::Tab);
  Input::Get().Type("sea&salt");
  // Return in the password field does what the Login button does.
  Input::Get().Press(Key::Return);
  EXPECT_EQ(Heard(), "nonce for Anne, login of Anne");
  EXPECT_EQ(*login.baseHash, LoginManager::ComputeSHA256("sea&salt"));
}

TEST_F(LoginScreenTest, TabLeadsRoundTheFieldsThatCanBeSeen) {
  Click("Register");
  // The first field stands at the end again: five presses over four fields show that Tab goes
  // round.
  const char* const fields[] = {"EmriRegister", "EmailRegister", "PasswordRegister",
                                "ConfirmPasswordRegister", "EmriRegister"};
  for (const char* field : fields) {  // the login's own fields lie behind the panel
    Input::Get().Press(Key::Tab);
    Step();
    EXPECT_TRUE(Element(field).Get<InputField>()->IsFocused()) << field;
  }
}

TEST_F(LoginScreenTest, RefusalsAreShownAndSpaceTheNextAttempt) {
  PressLogin("", "");
  EXPECT_EQ(Status(), "Enter username and password!");
  PressLogin();
  // The first attempt is still under way, so this click must not send a second one, as Heard shows
  // below.
  Click("Login");  // locked
  EXPECT_EQ(Heard(), "nonce for Anne, login of Anne");
  // The reply comes 3 seconds after the click, yet the full 4 seconds are still to wait: they
  // count from the refusal.
  StepFor(3);
  Say(LoginResponseMessage{false, "Wrong username or password!"});
  ExpectUsableLogin("Wrong username or password!");
  PressLogin();
  EXPECT_EQ(Status(), "Please wait 4s...");
  StepFor(3);
  EXPECT_EQ(Status(), "Please wait 1s...");
  EXPECT_EQ(Heard(), "");
  // 3 and 1 seconds make the 4, and the waiting attempt goes out without another click.
  StepFor(1);
  EXPECT_EQ(Heard(), "nonce for Anne, login of Anne") << "by itself";

  StepFor(4);
  Say(LoginResponseMessage{false, "Wrong username or password!"});
  PressLogin();
  EXPECT_EQ(Status(), "Please wait 4s...");
  // Typing drops the waiting attempt along with its message, or a half typed password would be
  // sent.
  Type("PasswordiLogin", "half a pass");
  EXPECT_EQ(Status(), "");
  StepFor(4);
  EXPECT_EQ(Heard(), "") << "he still types";
  // Without a nonce the client gives up within 2.5 seconds and frees the form.
  answersNonce = false;
  PressLogin();
  StepFor(2.5);
  ExpectUsableLogin("Server busy. Try again in a few seconds.");
  // A nonce for an attempt already given up must not lead to a login, so just the request is
  // heard.
  client->Send(NonceResponseMessage{"too late"});
  EXPECT_EQ(Heard(), "nonce for Anne");
}

TEST_F(LoginScreenTest, ARefusalAfterTheLoginEndsTheSession) {
  EnterWorld();
  // The same message that refuses a login also ends a session at sea, and its text has to survive
  // the way back to the login.
  Say(LoginResponseMessage{false, "Account logged in from another location"});
  StepFor(0.5);
  ExpectUsableLogin("Account logged in from another location");
  EXPECT_FALSE(IsShown("Logout"));
  StepFor(4);
  EnterWorld();
  EXPECT_TRUE(LoginManager::IsGameplayReady());
}

TEST_F(LoginScreenTest, RegistrationChecksTheFormAndFillsInTheLogin) {
  Click("Register");
  // The cases run on in one open form. Blanks count as an email that is not valid, not as a
  // missing one, and passwords differ by case. In the last case the blanks round the email are cut
  // off.
  const struct {
    const char *name, *email, *password, *repeated, *status;
  } cases[] = {{"Anne", "a@sea.org", "", "", "Enter username and password!"},
               {"Anne", "", "pw", "pw", "Enter email!"},
               {"Anne", "  ", "pw", "pw", "Email is not valid!"},
               {"Anne", "a@sea.org", "pw", "PW", "Passwords do not match!"},
               {"Anne", " a@sea.org ", "pw", "pw", "Registering..."}};
  for (auto& [name, email, password, repeated, status] : cases) {
    Type("EmriRegister", name);
    Type("EmailRegister", email);
    Type("PasswordRegister", password);
    Type("ConfirmPasswordRegister", repeated);
    Click("Create");
    StepFor(0.1);
    EXPECT_EQ(Status(), status);
  }
  // The four refused forms sent nothing; just the last one arrived.
  EXPECT_EQ(Heard(), "register Anne a@sea.org");
  Say(RegisterResponseMessage{true, "Registration successful! Now log in."});
  ExpectUsableLogin("Registration successful! Now log in.");
  EXPECT_FALSE(IsShown("RegisterImagePanel"));
  // Nothing is typed here: name and password were carried over from the registration.
  Click("Login");
  StepFor(4);
  EXPECT_EQ(Heard(), "nonce for Anne, login of Anne");
}

TEST_F(LoginScreenTest, LogoutCountsDownAndCanBeCancelled) {
  EnterWorld();
  Click("Logout");
  EXPECT_EQ(Heard(), "logout");
  Say(LogoutCountdownMessage{10});
  EXPECT_EQ(TextOf("dezidurlogout"), "10");
  ActionBar &jump = *ActionBar::For(ActionBar::Jump),
            &teleport = *ActionBar::For(ActionBar::Teleport);
  jump.Show("JUMP", "", [] {});
  // While the logout counts down, the jump's bar has to stay away.
  EXPECT_FALSE(IsShown("dezidurjump"));
  // The countdown is itself the button that cancels it.
  Click("dezidurlogout");
  EXPECT_EQ(Heard(), "cancel logout");
  EXPECT_FALSE(IsShown("dezidurlogout"));

  jump.Show("JUMP", "", [] {});
  teleport.Show("TELEPORT", "5", [] {});
  // Of two actions the later one takes the place of the former.
  EXPECT_FALSE(IsShown("dezidurjump"));
  EXPECT_TRUE(IsShown("dezidurteleport"));

  Say(LogoutCountdownMessage{1});
  {
    WorldScope scope(server);
    // The server hangs up when the countdown is over. The client has to take this as a finished
    // logout and not as a lost connection.
    client->Close();
  }
  StepFor(0.5);
  EXPECT_EQ(TextOf("DisconnectOverlay"), "Logout complete.");
  // He asked for the logout himself, so there is no note about idling.
  EXPECT_EQ(TextOf("Note"), "");
  EXPECT_FALSE(IsShown("LOGIN/REGISTERSYSTEM"));
  // This logs in at once with the name and password of the last login.
  Click("Btn_Log in again");
  EXPECT_FALSE(IsShown("DisconnectOverlay"));
  EXPECT_EQ(Heard(), "nonce for Anne, login of Anne");
}

TEST_F(LoginScreenTest, WhateverAnIdlePlayerDoesKeepsHim) {
  EnterWorld();
  const auto touch = [] { Input::Get().TouchDown(1, {5, 5}); };
  const auto press = [] { Input::Get().Press('k'); };
  // The countdown comes unasked here, as for an idle player, and a key or a touch is enough to
  // cancel it.
  for (const std::function<void()>& act : {std::function<void()>(press), {touch}}) {
    Say(LogoutCountdownMessage{10});
    EXPECT_EQ(Heard(), "");
    act();
    EXPECT_EQ(Heard(), "cancel logout");
    EXPECT_FALSE(IsShown("dezidurlogout"));
  }
  // Lifts the finger that the touch above put down, so that the next click starts clean.
  Input::Get().TouchUp(1, {5, 5});
  Click("Logout");
  Say(LogoutCountdownMessage{10});
  press();
  EXPECT_EQ(Heard(), "logout") << "he wants to go";
  // This takes back the countdown he asked for. The next one comes unasked again, so it has to end
  // with the note about idling.
  Say(LogoutCountdownMessage{-1});
  StepFor(5);

  Say(LogoutCountdownMessage{1});
  {
    WorldScope scope(server);
    client->Close();
  }
  StepFor(0.5);
  EXPECT_EQ(TextOf("Note"), "You had been idle.");
}

TEST_F(LoginScreenTest, ALostLineIsTold) {
  EnterWorld();
  // Takes away what was told on entering, so that the checks below see new notices only.
  TakeNotices(player);
  const auto standStill = [this](double seconds) {
    // Steps the player's world alone while the time goes on, so the server falls silent without
    // closing the connection.
    for (double end = time + seconds; time < end; player.Step(1 / 60.0)) time += 1 / 60.0;
  };
  standStill(1.9);  // the last word is up to a second old
  EXPECT_EQ(TakeNotices(player), "");
  // With a last word up to a second old, the silence was 1.9 to 2.9 seconds before and is now 3.9
  // to 4.9, so the limit lies between.
  standStill(2);
  EXPECT_EQ(TakeNotices(player), "The connection is interrupted. Looking for the server...");
  StepFor(4);
  EXPECT_EQ(TakeNotices(player), "");
}

TEST_F(LoginScreenTest, RemembersThreeLogins) {
  Click("RememberToggle");
  // The newest comes first and the case of a name doesn't count. After Calico the list is Calico,
  // Bart, Anne; "anne" replaces Anne and moves to the front; Drake then pushes out Bart, whose
  // password leaves the keyring too. Refused logins are remembered as well.
  for (const char* name : {"Anne", "Bart", "Calico", "anne", "Drake"}) {
    PressLogin(name, std::string("secret of ") + name);
    Say(LoginResponseMessage{false, "Wrong username or password!"});
    StepFor(4);
  }
  const auto names = [&] {
    std::string all;
    for (auto& login : player.FindFirst<SavedLoginList>(true)->logins.Load())
      all += login.username + " ";
    return all;
  };
  EXPECT_EQ(names(), "Drake anne Calico ");
  EXPECT_FALSE(keyring.contains("Bart"));

  // Picking a saved login fills in its name and password.
  Click("SavedLogin_anne");
  Click("Login");
  StepFor(0.1);
  EXPECT_EQ(*login.username, "anne");
  EXPECT_EQ(*login.baseHash, LoginManager::ComputeSHA256("secret of anne"));
  Say(LoginResponseMessage{false, ""});

  Object* remove = Element("SavedLogin_anne").FindBelow("Remove");
  Input::Get().Click(remove->Get<RectTransform>()->ScreenBounds().Center());
  Step();
  EXPECT_EQ(names(), "Drake Calico ");
  // The form held the login just removed, so it has to be emptied as well.
  EXPECT_EQ(Element("EmriLogin").Get<InputField>()->GetText(), "");
  EXPECT_EQ(Element("PasswordiLogin").Get<InputField>()->GetText(), "");
}

TEST_F(LoginScreenTest, AClosedKeyringForgetsNobody) {
  Click("RememberToggle");
  for (const char* name : {"Anne", "Bart", "Calico"}) {
    // The keyring is locked from the third login on, until it is opened below.
    isKeyringLocked = name == std::string_view("Calico");
    PressLogin(name, std::string("secret of ") + name);
    Say(LoginResponseMessage{false, "Wrong username or password!"});
    StepFor(4);
  }
  auto& logins = player.FindFirst<SavedLoginList>()->logins;
  EXPECT_EQ(logins.Load().size(), 3u);
  isKeyringLocked = false;
  // With the newest first, Anne is at index 2. Her password was out of reach for a while but not
  // lost.
  EXPECT_EQ(logins.Load().at(2).password, "secret of Anne");

  // Switches the toggle off while there is a keyring; the next click tries to switch it on without
  // one and must fail.
  Click("RememberToggle");
  hasKeyring = false;
  Click("RememberToggle");
  EXPECT_FALSE(Element("RememberToggle").Get<Toggle>()->IsOn());
  EXPECT_EQ(Status(), "This computer has no keyring to keep your password in.");
}

TEST(LoginSettings, OutliveTheProgramWithoutAnyPassword) {
  const std::filesystem::path file =
      std::filesystem::temp_directory_path() / ("tidewake-login-test" + std::to_string(getpid()));
  {
    Harbour sea(file);
    sea.Click("CurrentLanguage");
    sea.Click("Language_de");
    sea.Click("RememberToggle");
    sea.PressLogin("Drake", "sea&salt");
    EXPECT_EQ(sea.keyring["Drake"], "sea&salt");
  }
  std::ifstream stream(file);
  const std::string written(std::istreambuf_iterator<char>(stream), {});
  EXPECT_NE(written.find("Drake"), written.npos);
  EXPECT_EQ(written.find("sea&salt"), written.npos);
  // The hash must not be in the file either, since the answer to a challenge can be made from it
  // alone.
  EXPECT_EQ(written.find(LoginManager::ComputeSHA256("sea&salt")), written.npos);
  // A second Harbour on the same file starts in the language chosen in the first.
  EXPECT_EQ(Harbour(file).TextOf("Login"), "Anmelden");
  std::filesystem::remove(file);
}

TEST_F(LoginScreenTest, ChangesItsLanguage) {
  const auto shown = [&] {
    std::map<std::string, std::string> texts;  // by the labels' ids
    for (Text* text : Element("LOGIN/REGISTERSYSTEM").GetAllBelow<Text>()) {
      const std::string& name = text->GetObject().Parent()->name;
      // The names of the languages read the same in any language, so they would fail the
      // comparison below.
      const bool isOwnName = name.starts_with("Language_") || name == "CurrentLanguage";
      if (!isOwnName && !text->GetText().empty())
        texts[name + std::to_string(text->GetObject().id)] = text->GetText();
    }
    return texts;
  };
  const auto pick = [&](const char* language) {
    Click("CurrentLanguage");
    Click(std::string("Language_") + language);
  };
  // The name is the player's own text and has to stay as it is. The empty password brings up a
  // message, so that a status already shown is translated too.
  PressLogin("Gold", "");
  const auto english = shown();
  // Makes sure that the loop below has something to compare.
  EXPECT_GE(english.size(), 6u);

  pick("de");
  EXPECT_EQ(TextOf("Login"), "Anmelden");
  EXPECT_EQ(Status(), "Gib Benutzernamen und Passwort ein!");
  for (auto& [label, text] : shown()) {
    SCOPED_TRACE(label);
    if (text == "Gold")
      EXPECT_TRUE(label.starts_with("Text Area"));
    else
      EXPECT_NE(text, english.at(label));
  }
  EXPECT_EQ(player.settings.GetString("language"), "de");
  pick("it");
  EXPECT_EQ(TextOf("Login"), "Accedi");
  pick("en");
  // Going through two languages must leave nothing behind.
  EXPECT_EQ(shown(), english);
}

TEST(LoginOnAPhone, IsWithinAFingersReach) {
  Harbour phone("", true);
  const Rect safe{120, 0, 1680, 1080};
  Input::Get().SetMobile(true, safe);
  phone.Step();
  // Opens the list, so that its entries have a place on the screen to measure.
  phone.Click("CurrentLanguage");
  for (const char* name : {"CurrentLanguage", "Language_en", "Language_es", "RememberToggle"}) {
    const Rect place = phone.Element(name).Get<RectTransform>()->ScreenBounds();
    EXPECT_GE(place.height, 55) << name;
    // With two opposite corners inside, the whole rectangle is inside.
    EXPECT_TRUE(safe.Contains(place.Min()) && safe.Contains(place.Max())) << name;
  }
  const Vec2 joystick = phone.Element("MobileJoystickBase").Get<RectTransform>()->ScreenPosition();
  // The front object at the joystick's place has to be another one, or a finger on the login
  // screen would steer.
  EXPECT_NE(Ui::Get().HitsAt(joystick).front()->name, "MobileJoystickBase");
}

}  // namespace
