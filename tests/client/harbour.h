/*
 * Runs a complete client with its screen and a server without game logic in one process, joined by
 * a network in memory. The server's handlers just note what they hear and from whom, and the test
 * decides what is answered. A test usually goes through PressLogin, AcceptLogin and
 * PlayerDataReadyMessage, which EnterWorld does in one go. Step moves both worlds by the same
 * time. Work on the server needs a WorldScope, since the player's world is the current one
 * otherwise.
 */
#pragma once
#include <gtest/gtest.h>

#include <map>
#include <string>

#include "client/shell/login_manager.h"
#include "client/shell/saved_login_list.h"
#include "combat/player_health.h"
#include "engine/input.h"
#include "engine/text.h"
#include "engine/ui/input_field.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"
#include "net/memory_network.h"
#include "net/net_client.h"
#include "net/net_server.h"
#include "net/network_manager.h"
#include "net/record.h"
#include "protocol/login_messages.h"
#include "protocol/presence_messages.h"

// The client's own scene in front of a player, and a server that says what the test wants. The
// client's world is the current one.
class Harbour {
 public:
  explicit Harbour(const std::string& settingsFile = "", bool byTouch = false)
      : player({.headless = false, .settingsFile = settingsFile}) {
    {
      // The scenes, the handlers and the start below belong to the server's world. At the end of
      // this block the player's is current again.
      WorldScope scope(server);
      server.LoadScenes({"world"});
      net.makeTransport = [this] { return network.MakeServer(); };
      // Anyone may send this, the login and the registration, because the sender isn't logged in
      // yet. The handlers further down do without that permission.
      net.Handle<NonceRequestMessage>(
          [this](Connection& from, NonceRequestMessage& message) {
            Hear(from, "nonce for " + *message.username);
            if (answersNonce) from.Send(NonceResponseMessage{"5a17"});
          },
          MessageAccess::Anyone);
      net.Handle<LoginMessage>(
          [this](Connection& from, LoginMessage& message) {
            Hear(from, "login of " + *message.username);
            login = message;
          },
          MessageAccess::Anyone);
      net.Handle<RegisterMessage>(
          [this](Connection& from, RegisterMessage& message) {
            Hear(from, "register " + *message.username + " " + *message.email);
          },
          MessageAccess::Anyone);
      net.Handle<LogoutRequestMessage>(
          [this](Connection& from, LogoutRequestMessage&) { Hear(from, "logout"); });
      net.Handle<LogoutCancelMessage>(
          [this](Connection& from, LogoutCancelMessage&) { Hear(from, "cancel logout"); });
      net.Handle<RespawnRequestMessage>(
          [this](Connection& from, RespawnRequestMessage&) { Hear(from, "respawn"); });
      StartServer();
    }
    NetClient::Current().makeTransport = [this] { return network.MakeClient(); };
    Input::Get().SetMobile(byTouch);
    player.LoadScenes({"world", "client"});
    auto& manager = *player.FindFirst<NetworkManager>();
    // Known only now that the server has started.
    manager.port = port;
    SavedLoginList& saved = *player.FindFirst<SavedLoginList>(true);
    // A map takes the place of the system's keyring, so a test leaves no passwords behind and can
    // play a missing or a locked one.
    saved.logins.hasKeyring = [this] { return hasKeyring; };
    saved.logins.recall = [this](auto user) {
      // A locked keyring gives no answer at all, while an unknown user gives an empty password.
      return isKeyringLocked ? std::nullopt : std::optional(keyring[std::string(user)]);
    };
    saved.logins.keep = [this](auto user, auto password) { keyring[std::string(user)] = password; };
    saved.logins.forget = [this](auto user) { keyring.erase(std::string(user)); };
    Step();
  }

  void StartServer() {
    WorldScope scope(server);
    // Port 0 leaves the choice to the network, so the port has to be read back after each start.
    net.Start("127.0.0.1", 0);
    port = net.Port();
  }
  void StopServer() {
    WorldScope scope(server);
    net.Stop();
  }

  void Step(double seconds = 1 / 60.0) {
    // The network reads this clock, so it moves before the worlds do.
    time += seconds;
    server.Step(seconds);
    player.Step(seconds);
  }
  void StepFor(double seconds) {
    // The margin forgives rounding: 0.1 seconds are six steps, but a sum a hair below 0.1 would
    // otherwise add a seventh.
    for (double end = time + seconds - 0.001; time < end;) Step();
  }
  template <class M>
  void Say(const M& message) {
    // Needs `client`, which is set when the server first hears from it, so PressLogin has to come
    // before. The two steps give the message time to arrive and to show.
    WorldScope scope(server);
    client->Send(message);
    Step();
    Step();
  }
  // What the client has said since the last question.
  std::string Heard() {
    // Requests still under way get a moment to arrive. Taking the text empties it for the next
    // question.
    StepFor(0.1);
    return std::exchange(heard, "");
  }

  // Finds hidden elements too, on which IsShown relies. The name must exist.
  Object& Element(const std::string& name) { return *player.FindAny(name); }
  bool IsShown(const std::string& name) { return Element(name).IsActive(); }
  std::string TextOf(const std::string& name) { return TextOf(Element(name)); }
  std::string TextOf(Object& element) {
    return WithoutMarks(element.GetBelow<Text>(true)->GetText());
  }
  std::string LoneWordOf(const std::string& name) {  // that has a line for itself
    const TextLayout& layout = Element(name).Get<Text>()->Layout();
    for (auto& line : layout.Lines()) {
      std::string words;
      for (auto i = line.begin; i < line.end; ++i) words += char(layout.Glyphs()[i].character);
      // The line "Bart " is returned, since no blank is left inside after trimming. "Bart sank"
      // isn't, and blank lines are passed over.
      if (!IsBlank(words) && Trim(words).find(' ') == words.npos) return words;
    }
    return "";
  }
  std::string Status() { return TextOf("StatusiMesazhi"); }
  void Type(const std::string& name, const std::string& text) {
    Element(name).Get<InputField>()->SetText(text);
  }
  void Click(const std::string& name) {
    // Clicks at a place on the screen rather than calling the button, so the whole way of the
    // input is tested.
    Input::Get().Click(Element(name).Get<RectTransform>()->ScreenBounds().Center());
    Step();
  }

  void PressLogin(const std::string& name = "Anne", const std::string& password = "sea&salt") {
    Type("EmriLogin", name);
    Type("PasswordiLogin", password);
    Click("Login");
    // Time enough for the nonce and the login behind it, after which `client` is known.
    StepFor(0.2);
  }
  void AcceptLogin() {
    {
      WorldScope scope(server);
      // The ship must belong to the connection before the client is told of its success.
      net.AddPlayer(*client, server.Instantiate(*server.Template("Player"), Vec3(0, 0.25f)));
    }
    Say(LoginResponseMessage{true, "Login successful!"});
  }
  // Up to the open world, with a ship.
  void EnterWorld() {
    PressLogin();
    AcceptLogin();
    Say(PlayerDataReadyMessage{});
    StepFor(3.5);
    // Forgets the nonce and the login, so a test hears just its own requests.
    heard.clear();
  }

  // The order of these fields counts: the network reads `time`, and `scope` needs `player`, before
  // which it is also destroyed.
  double time = 0;
  MemoryNetwork network{[this] { return time; }};
  World server, player;
  WorldScope scope{player};
  NetServer& net = NetOf(server);
  uint16_t port = 0;
  Ref<Connection> client;
  bool answersNonce = true;
  LoginMessage login;
  std::map<std::string, std::string> keyring;
  bool hasKeyring = true, isKeyringLocked = false;

 private:
  static NetServer& NetOf(World& world) {
    // The current server depends on the current world, so that is switched for the lookup.
    WorldScope scope(world);
    return NetServer::Current();
  }
  void Hear(Connection& from, const std::string& what) {
    client = from;
    // A login reads "nonce for Anne, login of Anne".
    heard += (heard.empty() ? "" : ", ") + what;
  }

  std::string heard;
};
