/*
 * Defines the data of chat lines, single or in batches, of whispers, and of a ship search with its
 * answer. Texts are optional strings, so an absent one can be told from an empty one, and numbers
 * and flags start at 0 or false.
 */
#pragma once
#include <optional>
#include <string>
#include <vector>

// What players say, and what a spy finds out about them.

struct ChatChannel {
  // An unscoped enum over int, so its values go straight into the int channel fields. Count equals
  // 3, the number of channels, only while it stays last.
  enum : int { Chat, Global, Guild, Count };
};

struct ChatSendMessage {
  std::optional<std::string> message;
  int channel = 0;
};

struct ChatBroadcastLine {
  std::optional<std::string> senderName;
  int senderId = 0;
  std::optional<std::string> guildTag, message;
  int channel = 0;
};
struct ChatBroadcastBatchMessage {
  std::optional<std::vector<ChatBroadcastLine>> lines;
};

struct ChatWhisperReceiveMessage {
  std::optional<std::string> senderName;
  int senderId = 0;
  std::optional<std::string> guildTag, message;
  int channel = 0;
  std::optional<std::string> whisperTargetName;
};
struct ChatReceiveMessage {
  std::optional<std::string> senderName;
  int senderId = 0;
  std::optional<std::string> guildTag, message;
  int channel = 0;
  bool isWhisper = false;
  std::optional<std::string> whisperTargetName;
};

struct ShipSpyRequestMessage {
  std::optional<std::string> searchQuery;  // a name or a player id
};
struct ShipSpyResponseMessage {
  bool found = false, notEnoughPearls = false, selfTargetBlocked = false;
  int playerId = 0;
  std::optional<std::string> playerName, mapId;
  std::optional<std::string> coordinate;  // "column/row"
};
