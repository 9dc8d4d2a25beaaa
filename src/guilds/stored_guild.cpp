/*
 * Reads and changes one guild through the caller's database connection. The constructor locks the
 * guild's row and copies it into the object; members and applications are asked of the database at
 * each call. Payments work on the copied treasury and write it back, and a Refusal thrown on the
 * way is meant to end the whole deal.
 */
#include "guilds/stored_guild.h"

#include "persistence/deal.h"
#include "protocol/guild_messages.h"

StoredGuild::StoredGuild(DatabaseConnection& db, int id) : db(db), id(id) {
  // FOR UPDATE keeps the row locked until the transaction ends, so the amounts copied here stay
  // true while the object computes with them.
  const auto row = db.SelectRow(
      "SELECT name, tag, leader_id, treasury, treasury_pearls FROM guilds WHERE id=@id FOR UPDATE",
      {{"id", id}});
  // Without a row the fields keep their defaults, so a payment above 0 is refused for want of
  // treasury.
  if (!row) return;
  name = row->Get<std::string>("name");
  tag = row->Get<std::string>("tag");
  leaderId = row->Get<int>("leader_id");
  gold = row->Get<int64_t>("treasury");
  pearls = row->Get<int64_t>("treasury_pearls");
}

// The handler covers the whole body: a duplicate key becomes a Refusal with a text for players,
// and other database errors pass on unchanged.
int StoredGuild::Found(DatabaseConnection& db, const std::string& name, const std::string& tag,
                       const std::string& description, int leaderId) try {
  db.Execute(
      "INSERT INTO guilds (name, tag, description, leader_id) VALUES (@name, @tag, @text, @leader)",
      {{"name", name}, {"tag", tag}, {"text", description}, {"leader", leaderId}});
  // Read before the next insert on this connection, which could replace it.
  const int id = int(db.LastInsertedId());
  StoredGuild(db, id).Add(leaderId, GuildRole::Leader);
  return id;
} catch (const DatabaseError& error) {
  if (error.number == DatabaseError::DuplicateKey)
    throw Refusal("Guild name or TAG already exists!");
  throw;
}

int StoredGuild::RoleOf(int playerId) const {
  return db
      .SelectValue<int>("SELECT role FROM guild_members WHERE guild_id=@id AND player_id=@player",
                        {{"id", id}, {"player", playerId}})
      .value_or(None);
}

bool StoredGuild::IsManagedBy(int playerId) const { return GuildRole::Manages(RoleOf(playerId)); }

int StoredGuild::MemberCount() const {
  // COUNT(*) gives a row even if nobody is a member, so there is a value to dereference: 0.
  return *db.SelectValue<int>("SELECT COUNT(*) FROM guild_members WHERE guild_id=@id",
                              {{"id", id}});
}

bool StoredGuild::HasApplicationOf(int playerId) const {
  return bool(
      db.SelectRow("SELECT 1 FROM guild_applications WHERE guild_id=@id AND player_id=@player",
                   {{"id", id}, {"player", playerId}}));
}

void StoredGuild::ForgetApplicationOf(int playerId) {
  db.Execute("DELETE FROM guild_applications WHERE guild_id=@id AND player_id=@player",
             {{"id", id}, {"player", playerId}});
}

void StoredGuild::Add(int playerId, int role) {
  db.Execute("INSERT INTO guild_members (guild_id, player_id, role) VALUES (@id, @player, @role)",
             {{"id", id}, {"player", playerId}, {"role", role}});
}

void StoredGuild::Remove(int playerId) {
  db.Execute("DELETE FROM guild_members WHERE guild_id=@id AND player_id=@player",
             {{"id", id}, {"player", playerId}});
}

void StoredGuild::SetRole(int playerId, int role) {
  db.Execute("UPDATE guild_members SET role=@role WHERE guild_id=@id AND player_id=@player",
             {{"role", role}, {"id", id}, {"player", playerId}});
}

// The rows that refer to the guild go first and its own last. The fields of this object keep what
// they held.
void StoredGuild::Disband() {
  db.Execute("DELETE FROM guild_applications WHERE guild_id=@id", {{"id", id}});
  db.Execute("DELETE FROM guild_members WHERE guild_id=@id", {{"id", id}});
  db.Execute("DELETE FROM guilds WHERE id=@id", {{"id", id}});
}

void StoredGuild::PayGold(int64_t amount) {
  // Checked before subtracting, so a refusal leaves the copy as it was. Of 500 gold, 500 can be
  // paid and leaves 0; 501 is refused.
  if (amount > gold) throw Refusal("Not enough guild gold in treasury.");
  gold -= amount;
  StoreTreasury();
}

void StoredGuild::PayPearls(int64_t amount) {
  if (amount > pearls) throw Refusal("Not enough guild pearls in treasury.");
  pearls -= amount;
  StoreTreasury();
}

void StoredGuild::Receive(int64_t moreGold, int64_t morePearls) {
  gold += moreGold;
  pearls += morePearls;
  StoreTreasury();
}

// Writes both totals as they stand in this object, not a difference. Two objects for the same
// guild in one transaction would overwrite each other's payments, so share one.
void StoredGuild::StoreTreasury() const {
  db.Execute("UPDATE guilds SET treasury=@gold, treasury_pearls=@pearls WHERE id=@id",
             {{"gold", gold}, {"pearls", pearls}, {"id", id}});
}
