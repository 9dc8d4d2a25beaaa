#pragma once
#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "engine/component.h"
#include "engine/cooldown.h"
#include "persistence/goods.h"
#include "protocol/guild_messages.h"

class Connection;
class DatabaseManager;

// The players' guilds: founding and joining them, their members' rights and their treasury. All of
// that is stored; this decides what a player may ask for, and knows who is in which guild.
class GuildSystem : public Component {
 public:
  static int GetGuildId(int playerId);  // 0: in none

  // The guild's members read it in their logbook for a day, the last 60 lines, until the server
  // restarts. Names and numbers in it are marked with AsWritten.
  static void AddGuildLogEntry(int guildId, const std::string& text);

  // At a player's login.
  void LoadPlayerGuildTag(int playerId);
  // What everybody sees on the ship, too. The id 0: in no guild.
  void SetPlayerGuildTag(int playerId, const std::string& tag, int guildId);

  void OnStart() override;

 private:
  struct Player {
    int guildId = 0;
    std::string tag;
    int64_t cooldownEnd = 0;  // Unix seconds; he may not join a guild before
    unsigned changes = 0;     // of his guild, since the server's start
  };
  // A player who wants something, and how he hears what has come of it if he is still there.
  struct Asker {
    Ref<Connection> client;
    int playerId, guildId;
    std::function<void(bool success, const std::string& text)> answer;

    void Refuse(const std::string& text) const { answer(false, text); }
  };

  // Founding, joining and what members do: the orders in guild_orders.cpp.
  void HearOrders();
  template <class Response, class M>
  void Hear(Cooldowns::Action action, double pause,
            void (GuildSystem::*decide)(const Asker&, const M&));
  void Create(const Asker& founder, const GuildCreateMessage& order);
  void Apply(const Asker& applicant, const GuildApplyMessage& order);
  void Accept(const Asker& officer, const GuildAcceptMessage& order);
  void Decline(const Asker& officer, const GuildDeclineMessage& order);
  void Kick(const Asker& officer, const GuildKickMessage& order);
  void Leave(const Asker& member, const GuildLeaveMessage&);
  void Disband(const Asker& leader, const GuildDisbandMessage&);
  void ChangeRole(const Asker& officer, const GuildChangeRoleMessage& order);
  void DonateGold(const Asker& member, const GuildDonateMessage& order);
  void DonatePearls(const Asker& member, const GuildDonatePearlsMessage& order);
  void Donate(const Asker& member, const Goods& gift);
  void SendGold(const Asker& officer, const GuildSendGoldMessage& order);
  template <class Work, class Finish>
  void Settle(const Asker& asker, std::map<int, Goods> players, Work work, Finish finish,
              const char* failure = "Error!");
  void EndMembership(int playerId, int64_t cooldownEnd);

  int64_t CooldownOf(int playerId) const;  // seconds that are left
  void ShowTag(int playerId);
  std::vector<GuildLogEntry> ReadLog(int guildId);

  // What the window asks, in guild_questions.cpp.
  struct Readers {
    std::vector<Ref<Connection>> waiting;
    bool isReading = false;  // for those who asked before
  };
  void HearQuestions();
  template <class M>
  void HearQuestion(Cooldowns::Action kind, void (GuildSystem::*answer)(Connection&, const M&));
  void Search(Connection& client, const GuildSearchMessage& wanted);
  void TellApplications(Connection& client, const GuildApplicationsRequestMessage&);
  void TellGuild(Connection& client, const GuildInfoRequestMessage&);
  void ReadGuild(int guildId);
  void TellReaders(const std::vector<Ref<Connection>>& clients, GuildInfoResponseMessage guild);

  DatabaseManager* database = nullptr;
  std::unordered_map<int, Player> players;
  std::unordered_set<int> disbanded;  // an acceptance may be told after its guild's end
  std::unordered_map<int, std::vector<GuildLogEntry>> logs;  // by guild, the newest first
  std::unordered_map<int, Readers> readers;                  // by guild
};
