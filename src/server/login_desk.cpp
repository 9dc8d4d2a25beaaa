/*
 * Receives clients that have no player yet and answers their requests for nonces, logins and
 * registrations. OnLogin lets FaultOf check a request and passes a sound one to the queue in
 * server.logins. OnRegister checks its message, then leaves the work to the database, whose answer
 * comes later through a callback. Both sides share the registrations map, by which a login is held
 * back while its connection registers and an idle connection is spared. Open has to run before any
 * of this works, and Forget drops what is kept for a connection.
 */
#include "server/login_desk.h"

#include "engine/log.h"
#include "engine/world.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "protocol/game_version.h"
#include "protocol/login_messages.h"
#include "server/email_verification.h"
#include "server/game_network_manager.h"
#include "server/server_manager.h"

static constexpr double pauseBetweenRegistrations = 3;
// They hold places that players want. A player's game connects anew when he presses a button.
static constexpr double mostSecondsWithoutPlayer = 60;
static constexpr char invalidUsername[] =
    "Invalid username! (3-20 letters/numbers, _ - . $ + & ! #)";

void LoginDesk::Open() {
  NetServer& net = NetServer::Current();
  net.Handle<NonceRequestMessage>(
      server,
      [this](Connection& client, NonceRequestMessage&) {
        // A request that comes too early gets no answer at all, and the nonce issued before it
        // stays valid.
        if (auto nonce = nonces.Issue(client.id, server.GetWorld().time))
          client.Send(NonceResponseMessage{*nonce});
      },
      MessageAccess::Anyone);
  net.Handle<LoginMessage>(
      server, [this](Connection& client, LoginMessage& message) { OnLogin(client, message); },
      MessageAccess::Anyone);
  net.Handle<RegisterMessage>(
      server, [this](Connection& client, RegisterMessage& message) { OnRegister(client, message); },
      MessageAccess::Anyone);
  server.Every(1, 1, [this] { CloseIdleConnections(); });
}

void LoginDesk::CloseIdleConnections() {
  // At time 100 this is 40: a connection opened at 45 may stay, while one opened at 30 needs a
  // player, a login or a registration to be spared.
  const double latest = server.GetWorld().time - mostSecondsWithoutPlayer;
  NetServer::Current().ForEachConnection([&](Connection& client) {
    if (client.openedAt >= latest || client.Player() || server.logins.HasLoginOf(client)) return;
    // When many register at once that takes minutes, and only then does the login begin.
    const auto found = registrations.find(client.id);
    // A registration that ended at 50 spares its connection until 110. One refused before it
    // reached the database keeps doneAt at 0 and so gains no time.
    if (found == registrations.end() ||
        (!found->second.isUnderWay && found->second.doneAt < latest))
      client.Close();
  });
}

void LoginDesk::Forget(const Connection& client) {
  nonces.Forget(client.id);
  registrations.erase(client.id);
}

// The entry outlives its registration, so finding one is not enough; the flag decides.
bool LoginDesk::IsRegistering(const Connection& client) const {
  const auto found = registrations.find(client.id);
  return found != registrations.end() && found->second.isUnderWay;
}

void LoginDesk::OnLogin(Connection& client, LoginMessage& message) {
  // Fields that the client left out become empty texts and go through the same checks. The nonce
  // stays empty here, and FaultOf fills it in.
  LoginRequest request{client, message.username.value_or(""), message.baseHash.value_or(""),
                       message.challengeHash.value_or("")};
  if (const char* fault = FaultOf(request, message.clientVersion.value_or("")))
    client.Send(LoginResponseMessage{false, fault});
  else
    server.logins.Add(std::move(request));
}

// Does more than check: for a sound request it also stores the nonce. The order matters, because a
// refusal before the nonce is taken leaves it usable, while any later one has spent it.
const char* LoginDesk::FaultOf(LoginRequest& request, const std::string& clientVersion) {
  const Connection& client = *request.client;
  const double now = server.GetWorld().time;
  if (!server.IsReady()) return "Server is initializing. Try again.";
  if (Trim(clientVersion) != gameVersion)
    return "Wrong game version! Update the game and try again.";
  if (server.failedLogins.IsBlocked(GameNetworkManager::GetConnectionIp(client), now))
    return "Too many failed attempts. Wait a few minutes.";
  if (!IsValidUsername(request.username)) return invalidUsername;
  if (!IsValidPasswordHash(request.challengeHash) || !IsValidPasswordHash(request.baseHash))
    return "Invalid login data!";

  // Taking removes the nonce even when it turns out to be expired, so the client has to ask for a
  // new one.
  auto nonce = nonces.Take(client.id, now);
  if (!nonce) return "Login error — try again!";
  if (nonce->isExpired) return "Session expired — try again!";
  request.nonce = std::move(nonce->text);

  if (client.Player()) return "You are already logged in!";
  // The name is compared with logins of all connections, waiting or under way, so one account
  // cannot enter twice at the same time.
  if (server.logins.HasLoginAs(request.username) || server.logins.HasLoginOf(client) ||
      IsRegistering(client))
    return "Login in progress... please wait!";
  return nullptr;
}

void LoginDesk::OnRegister(Connection& client, RegisterMessage& message) {
  const std::string username = message.username.value_or("");
  std::string hash = message.baseHash.value_or(""), email(Trim(message.email.value_or("")));
  // Some clients send the hash in the place of the address.
  if (!IsValidPasswordHash(hash) && IsValidPasswordHash(email)) hash = std::exchange(email, "");

  // Holds its own reference to the connection, since the database may answer after the client has
  // gone. Then nothing is sent.
  const auto answer = [client = Ref<Connection>(client)](bool success, const char* text) {
    if (client) client->Send(RegisterResponseMessage{success, text});
  };
  const double now = server.GetWorld().time;
  if (const auto last = registrations.find(client.id);
      last != registrations.end() && now - last->second.at < pauseBetweenRegistrations)
    return answer(false, "Wait a few seconds before trying again!");
  Registration& registration = registrations[client.id];
  // Noted before the checks, so a refused attempt starts the pause too. One turned away by the
  // pause does not: after an attempt at 10, one at 12 is refused and one at 13 goes on.
  registration.at = now;
  if (!IsValidUsername(username)) return answer(false, invalidUsername);
  if (!IsValidPasswordHash(hash)) return answer(false, "Invalid password!");
  if (!IsValidOptionalEmail(email)) return answer(false, "Invalid email!");
  if (registration.isUnderWay || server.logins.HasLoginOf(client))
    return answer(false, "Registration in progress... please wait!");
  if (!server.GetWorld().FindFirst<GameNetworkManager>()->AdmitsRegistration(client))
    return answer(false, "Wait a few seconds before trying again!");

  // Set before the call because the callback clears it. Until then a second registration and a
  // login from this connection are refused, and the idle check leaves it open.
  registration.isUnderWay = true;
  // The callback works on copies and finds the entry again by id, because the connection and its
  // entry may be gone when the answer comes.
  server.GetWorld().FindFirst<DatabaseManager>()->RegisterAsync(
      username, email, hash, [=, this, id = client.id](const RegisterResult& result) {
        const auto open = registrations.find(id);
        if (open != registrations.end()) {
          open->second.isUnderWay = false;
          // From here the player has a minute to begin the login before the idle check closes the
          // connection.
          open->second.doneAt = server.GetWorld().time;
        }
        if (result.success) {
          if (open == registrations.end()) return;
          SendVerifyEmailAfterGameRegister(result.playerId, username, email);
          return answer(true, "Registration successful! Now log in.");
        }
        // Only these errors are explained to the client. Any other goes to the log, and the client
        // reads a general text.
        static const std::unordered_map<std::string, const char*> texts{
            {"exists", "This username already exists!"},
            {"email_exists", "This email already exists!"},
            {"argon2_required", "Server registration requires Argon2 schema (password_argon2)."}};
        const auto text = texts.find(result.error);
        if (text != texts.end()) return answer(false, text->second);
        LogError("RegisterAsync error: ", result.error);
        answer(false, "Server error!");
      });
}
