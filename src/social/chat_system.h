#pragma once
#include <map>
#include <string>
#include <vector>

#include "engine/component.h"
#include "protocol/chat_messages.h"

class Connection;

// Passes on what players say: to everybody, to their guild, or with "/w Name" to one of them. Lines
// wait a moment, so that many reach a client in one message.
class ChatSystem : public Component {
 public:
  void OnStart() override;

 private:
  void Hear(Connection& sender, const ChatSendMessage& message);
  void Whisper(Connection& sender, const ChatBroadcastLine& line);
  Routine PassOn();

  std::vector<ChatBroadcastLine> toAll;
  std::map<int, std::vector<ChatBroadcastLine>> toGuilds;  // by guild id
  RoutineHandle passingOn;
};
