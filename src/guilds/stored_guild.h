#pragma once
#include <cstdint>
#include <string>

class DatabaseConnection;

// A guild in the database, for whoever changes something of it in a transaction, such as a deal
// (persistence/deal.h). Its row is locked: until the transaction ends, nobody else changes its
// members, their roles or its treasury.
//
//   StoredGuild guild(deal.db, guildId);
//   if (!guild.IsManagedBy(playerId)) throw Refusal("Only leaders and co-leaders build towers.");
//   guild.PayGold(1'000'000);
class StoredGuild {
 public:
  StoredGuild(DatabaseConnection& db, int id);
  // Makes a new one and gives its id; refuses the deal if the name or the tag is taken.
  static int Found(DatabaseConnection& db, const std::string& name, const std::string& tag,
                   const std::string& description, int leaderId);

  // All are empty or 0 once the guild has been disbanded, and nobody is its member.
  const std::string& Name() const { return name; }
  const std::string& Tag() const { return tag; }
  int LeaderId() const { return leaderId; }
  int64_t Gold() const { return gold; }
  int64_t Pearls() const { return pearls; }

  static constexpr int None = -1;
  int RoleOf(int playerId) const;  // a GuildRole, or None: no member
  bool IsManagedBy(int playerId) const;
  int MemberCount() const;

  bool HasApplicationOf(int playerId) const;
  void ForgetApplicationOf(int playerId);

  void Add(int playerId, int role);
  void Remove(int playerId);
  void SetRole(int playerId, int role);
  void Disband();

  // Refuse the deal if the treasury holds less: "Not enough guild gold in treasury."
  void PayGold(int64_t amount);
  void PayPearls(int64_t amount);
  void Receive(int64_t moreGold, int64_t morePearls);

 private:
  void StoreTreasury() const;

  DatabaseConnection& db;
  const int id;
  std::string name, tag;
  int leaderId = 0;
  int64_t gold = 0, pearls = 0;
};
