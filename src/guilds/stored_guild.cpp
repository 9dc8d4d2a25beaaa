#include "guilds/stored_guild.h"

#include "persistence/deal.h"
#include "protocol/guild_messages.h"

StoredGuild::StoredGuild(DatabaseConnection& db, int id) : db(db), id(id) {
  const auto row = db.SelectRow(
      "SELECT treasury, treasury_pearls FROM guilds WHERE id=@id FOR UPDATE", {{"id", id}});
  if (!row) return;
  gold = row->Get<int64_t>("treasury");
  pearls = row->Get<int64_t>("treasury_pearls");
}

int StoredGuild::RoleOf(int playerId) const {
  return db
      .SelectValue<int>("SELECT role FROM guild_members WHERE guild_id=@id AND player_id=@player",
                        {{"id", id}, {"player", playerId}})
      .value_or(None);
}

bool StoredGuild::IsManagedBy(int playerId) const { return GuildRole::Manages(RoleOf(playerId)); }

void StoredGuild::PayGold(int64_t amount) {
  if (amount > gold) throw Refusal("Not enough guild gold in treasury.");
  gold -= amount;
  Store();
}

void StoredGuild::PayPearls(int64_t amount) {
  if (amount > pearls) throw Refusal("Not enough guild pearls in treasury.");
  pearls -= amount;
  Store();
}

void StoredGuild::Receive(int64_t moreGold, int64_t morePearls) {
  gold += moreGold;
  pearls += morePearls;
  Store();
}

void StoredGuild::Store() const {
  db.Execute("UPDATE guilds SET treasury=@gold, treasury_pearls=@pearls WHERE id=@id",
             {{"gold", gold}, {"pearls", pearls}, {"id", id}});
}
