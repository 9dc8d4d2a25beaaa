#pragma once
#include <cstdint>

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

  // No guild that has been disbanded meanwhile has members or gold.
  static constexpr int None = -1;
  int RoleOf(int playerId) const;  // a GuildRole, or None: no member
  bool IsManagedBy(int playerId) const;

  int64_t Gold() const { return gold; }
  int64_t Pearls() const { return pearls; }
  // Refuse the deal if the treasury holds less: "Not enough guild gold in treasury."
  void PayGold(int64_t amount);
  void PayPearls(int64_t amount);
  void Receive(int64_t moreGold, int64_t morePearls);

 private:
  void Store() const;

  DatabaseConnection& db;
  const int id;
  int64_t gold = 0, pearls = 0;
};
