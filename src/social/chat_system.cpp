/*
 * Takes each typed line through a pause check and a clean-up, then delivers it as a whisper at
 * once or gathers it for a guild or for everybody. The first gathered line starts PassOn, which
 * waits a tenth of a second so that lines arriving meanwhile share a batch. SendInTurn then
 * spreads the receivers of a batch over several frames. Lines on unknown channels are dropped,
 * unless they are whispers.
 */
#include "social/chat_system.h"

#include "engine/log.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/text.h"
#include "engine/world.h"
#include "guilds/guild_system.h"
#include "net/net_server.h"
#include "net/record.h"
#include "world/ship_identity.h"

static const Registered<ChatSystem> registered;

static constexpr size_t longestLine = 200;  // UTF-16 units
static constexpr double pauseBetweenLines = 1, pauseBetweenGlobalLines = 2;
static constexpr size_t mostSendsAFrame = 100;
static constexpr double gatheringSeconds = 0.1;
static constexpr std::string_view whisperCommand = "/w ";

void ChatSystem::OnStart() {
  NetServer::Current().Handle<ChatSendMessage>(
      *this, [this](Connection& sender, ChatSendMessage& message) { Hear(sender, message); });
  Log("[ChatSystem] Started.");
}

// Of one line: whoever sees it must not take its end for a line of somebody else.
static std::string Cleaned(std::string_view typed) {
  std::string line;
  while (!typed.empty()) {
    const std::string_view before = typed;
    // TakeCharacter shortens what is left, so the difference in length is the size of this
    // character in bytes. An é in UTF-8 takes 2: with 5 bytes before and 3 after, the first 2 are
    // copied unchanged.
    const char32_t character = TakeCharacter(typed);
    const bool isControl = character < U' ' || (character >= 0x7f && character < 0xa0) ||
                           character == U'\u2028' || character == U'\u2029';
    line += isControl ? " " : before.substr(0, before.size() - typed.size());
  }
  // Trimmed before it is cut, so that spaces at the start don't use up the 200 units.
  return std::string(CutToUtf16Length(Trim(line), longestLine));
}

// The general pause is only begun once the global one has let the line through. After a global
// line at second 0, another at 1.5 is refused, but a guild line right after that still passes.
static bool MaySpeak(Connection& client, int channel) {
  if (client.cooldowns["chat"].IsRunning()) return false;
  if (channel == ChatChannel::Global &&
      !client.cooldowns["chat.global"].TryBegin(pauseBetweenGlobalLines))
    return false;
  client.cooldowns["chat"].Begin(pauseBetweenLines);
  return true;
}

void ChatSystem::Hear(Connection& sender, const ChatSendMessage& message) {
  if (!MaySpeak(sender, message.channel)) return;
  const std::string text = Cleaned(message.message.value_or(""));
  const auto* ship = sender.Player()->Get<ShipIdentity>();
  // The pause has been spent by now, even if nothing is left of the line.
  if (text.empty() || !ship) return;

  const ChatBroadcastLine line{ship->playerName, ship->playerId, ship->guildTag, text,
                               message.channel};
  // Looked for before the channel, so the command works on every channel.
  if (StartsWithIgnoreCase(text, whisperCommand)) return Whisper(sender, line);
  if (message.channel == ChatChannel::Guild) {
    const int guildId = GuildSystem::GetGuildId(ship->playerId);
    if (guildId <= 0) return;
    toGuilds[guildId].push_back(line);
  } else if (message.channel == ChatChannel::Chat || message.channel == ChatChannel::Global) {
    toAll.push_back(line);
  } else {
    return;
  }
  // If PassOn is still waiting, the line goes out with its batch.
  if (!passingOn.IsRunning()) passingOn = Start(PassOn());
}

static Connection* FindPlayer(std::string_view name) {
  Connection* found = nullptr;
  NetServer::Current().ForEachConnection([&](Connection& client) {
    const auto* ship = client.Player() ? client.Player()->Get<ShipIdentity>() : nullptr;
    // The case of the name doesn't matter. The search runs on through all connections, so the last
    // match counts.
    if (ship && EqualsIgnoreCase(ship->playerName, name)) found = &client;
  });
  return found;
}

void ChatSystem::Whisper(Connection& sender, const ChatBroadcastLine& line) {
  const auto answer = [&](const std::string& text) {
    // Answers look like a whisper from "System" with the id 0, and go to the sender alone.
    sender.Send(ChatWhisperReceiveMessage{"System", 0, "", text, line.channel, line.senderName});
  };
  // For "/w Blackfin ahoy there" the rest is "Blackfin ahoy there": the name ends at 8 and the
  // words are "ahoy there".
  const std::string_view rest = Trim(std::string_view(*line.message).substr(whisperCommand.size()));
  const size_t nameEnd = rest.find(' ');
  if (nameEnd == rest.npos) return answer("Usage: /w PlayerName message");

  const std::string_view name = rest.substr(0, nameEnd);
  Connection* receiver = FindPlayer(name);
  if (!receiver) return answer("Player not found: " + AsWritten(name));
  if (receiver == &sender) return answer("You cannot whisper to yourself.");
  const std::string words(Trim(rest.substr(nameEnd)));
  // The name as its owner has it, not as the sender typed it.
  const std::string& receiverName = receiver->Player()->Get<ShipIdentity>()->playerName;
  const ChatWhisperReceiveMessage whisper{line.senderName, line.senderId, line.guildTag,
                                          words,           line.channel,  receiverName};
  // The sender gets the same message, and so sees what was whispered and to whom.
  sender.Send(whisper);
  receiver->Send(whisper);
}

// To some at a time: each message is encrypted for its receiver.
static Routine SendInTurn(std::vector<Ref<Connection>> receivers, ChatBroadcastBatchMessage batch) {
  std::vector<Connection*> next;
  for (size_t i = 0; i < receivers.size(); ++i) {
    // Frames pass between the portions, so connections that have gone in the meantime are skipped.
    if (receivers[i]) next.push_back(receivers[i].Get());
    // Collects until a portion is full or the list ends: 250 receivers are served in portions of
    // 100, 100 and 50, one a frame.
    if (next.size() < mostSendsAFrame && i + 1 < receivers.size()) continue;
    const int64_t sample = ServerSpikeDiagnostics::BeginSample();
    NetServer::Current().SendTo(next, batch);
    ServerSpikeDiagnostics::RecordSample(
        "Chat.FlushBatches", sample, Concat("lines=", batch.lines->size(), " sends=", next.size()),
        int(next.size()));
    next.clear();
    co_await NextFrame{};
  }
}

Routine ChatSystem::PassOn() {
  // This is the only wait in here. What follows runs in one go, so no line can come in between the
  // collecting and the clearing at the end.
  co_await Seconds{gatheringSeconds};
  std::vector<Ref<Connection>> players;
  std::map<int, std::vector<Ref<Connection>>> members;
  NetServer::Current().ForEachConnection([&](Connection& client) {
    const NetIdentity* player = client.Player();
    if (!player) return;
    players.push_back(client);
    // Guilds are only looked up when a guild line is waiting, and only members of guilds with
    // lines are listed.
    if (toGuilds.empty()) return;
    const int guildId = GuildSystem::GetGuildId(ShipIdentity::PlayerIdOf(*player));
    if (toGuilds.contains(guildId)) members[guildId].push_back(client);
  });
  const auto send = [&](std::vector<Ref<Connection>>& receivers, auto& said) {
    // The exchange leaves an empty list for the next batch, while the routine owns its receivers
    // and lines. That matters because it runs on after this one has ended.
    Start(SendInTurn(std::move(receivers), {std::exchange(said, {})}));
  };
  if (!toAll.empty()) send(players, toAll);
  for (auto& [guildId, said] : toGuilds) send(members[guildId], said);
  toGuilds.clear();
}
