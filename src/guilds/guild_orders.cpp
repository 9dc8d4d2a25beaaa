/*
 * Carries out what players order concerning guilds. Hear registers a handler for each message,
 * works out who is asking, holds back orders that come too fast, and calls the matching method.
 * That method refuses what can be judged from memory and hands the rest to Settle as two steps:
 * `work`, which checks again against the database and changes it, and `finish`, which brings
 * memory, tags and the guild log into line and words the answer. A Refusal thrown in `work`
 * becomes the player's answer, and `finish` is then not run.
 */
#include <type_traits>

#include "engine/clock.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "guilds/guild_names.h"
#include "guilds/guild_system.h"
#include "guilds/stored_guild.h"
#include "net/net_server.h"
#include "net/record.h"
#include "persistence/database_manager.h"
#include "persistence/table_rows.h"
#include "player/player_currency.h"
#include "player/server_economy_action_guard.h"
#include "world/ship_route_move.h"

// Whoever changes a guild names the players whom it concerns and locks the guild, so that nothing
// else happens to them at the same time: see persistence/deal.h and guilds/stored_guild.h.

static constexpr double usualPause = 0.75, longPause = 1.5;
// In seconds: six hours after being kicked, twelve after leaving or disbanding.
static constexpr int64_t kickCooldown = 6 * 3600, leaveCooldown = 12 * 3600;
static constexpr int foundingFee = 300'000;
static constexpr size_t longestDescription = 200;
static constexpr char busy[] = "Please wait for your current guild action to finish.";
static constexpr char inNoGuild[] = "You are not in any guild!";
static constexpr char notInGuild[] = "Player is not in the guild!";
static constexpr char alreadyInGuild[] = "You are already in a guild!";

namespace {
// Translated sentences have places for them.
std::string Amount(int64_t value) { return AsWritten(FormatGrouped(value)); }

// An id without an account becomes a name such as "Player#17". The result is already marked
// AsWritten, so callers put it straight into sentences.
std::string NameOf(DatabaseConnection& db, int playerId) {
  return AsWritten(
      db.SelectValue<std::string>("SELECT username FROM accounts WHERE id=@id", {{"id", playerId}})
          .value_or(Concat("Player#", playerId)));
}

bool IsInGuild(DatabaseConnection& db, int playerId) {
  return bool(db.SelectRow("SELECT 1 FROM guild_members WHERE player_id=@id", {{"id", playerId}}));
}

std::string CooldownMessage(int64_t seconds) { return Concat(GuildCooldownMessagePrefix, seconds); }

// Asks the table itself, for use inside `work`, while CooldownOf serves the early checks. A player
// without a row has an end of 0, which is past; an end equal to the present second no longer holds
// him back.
void RefuseDuringCooldown(DatabaseConnection& db, int playerId) {
  const int64_t end =
      db.SelectValue<int64_t>("SELECT until_unix FROM guild_join_cooldowns WHERE player_id=@id",
                              {{"id", playerId}})
          .value_or(0);
  if (end > UtcSeconds()) throw Refusal(CooldownMessage(end - UtcSeconds()));
}

// Returns the end it stored, so that `finish` can put the very same moment into memory instead of
// reading the clock again.
int64_t BeginCooldown(DatabaseConnection& db, int playerId, int64_t seconds, const char* reason) {
  const int64_t end = UtcSeconds() + seconds;
  Upsert(db, "guild_join_cooldowns",
         DatabaseParameters{{"player_id", playerId}, {"until_unix", end}, {"reason", reason}});
  return end;
}
}  // namespace

// `Response` is named by the caller and also decides who may ask; the message type M follows from
// the signature of `decide`. The cooldown is kept on the connection under the action's name, so
// waiting for one kind of order does not block another.
template <class Response, class M>
void GuildSystem::Hear(Cooldowns::Action action, double pause,
                       void (GuildSystem::*decide)(const Asker&, const M&)) {
  NetServer::Current().Handle<M>(*this, [=, this](Connection& client, const M& order) {
    // The id comes from the ship of the connection, not from the message, so an order counts for
    // whoever sent it.
    const int playerId = client.Player()->Get<ShipRouteMove>()->playerId;
    const Asker asker{.client = client,
                      .playerId = playerId,
                      .guildId = GetGuildId(playerId),
                      .answer = [client = Ref(client)](bool success, const std::string& text) {
                        // The answer may come after the database is done, when the client may have
                        // left; it is then dropped.
                        if (client) client->Send(Response{success, text});
                      }};
    // The pause begins before the order is judged, so an order refused further down uses it up as
    // well.
    if (!client.cooldowns[action].TryBegin(pause)) return asker.Refuse("Please wait a moment.");
    // Founding and applying have response types of their own and so are let through without a
    // guild; they check for themselves that the player has none. The other orders can rely on a
    // guildId that is not 0.
    const bool isForMembers = std::is_same_v<Response, GuildActionResponseMessage>;
    if (isForMembers && !asker.guildId) return asker.Refuse(inNoGuild);
    (this->*decide)(asker, order);
  });
}

void GuildSystem::HearOrders() {
  using Answer = GuildActionResponseMessage;
  Hear<GuildCreateResponseMessage>("guild.create", longPause, &GuildSystem::Create);
  Hear<GuildApplyResponseMessage>("guild.apply", usualPause, &GuildSystem::Apply);
  Hear<Answer>("guild.accept", usualPause, &GuildSystem::Accept);
  Hear<Answer>("guild.decline", usualPause, &GuildSystem::Decline);
  Hear<Answer>("guild.kick", usualPause, &GuildSystem::Kick);
  Hear<Answer>("guild.leave", longPause, &GuildSystem::Leave);
  Hear<Answer>("guild.disband", longPause, &GuildSystem::Disband);
  Hear<Answer>("guild.role", usualPause, &GuildSystem::ChangeRole);
  Hear<Answer>("guild.donate", usualPause, &GuildSystem::DonateGold);
  Hear<Answer>("guild.donate pearls", usualPause, &GuildSystem::DonatePearls);
  Hear<Answer>("guild.send gold", usualPause, &GuildSystem::SendGold);
}

// `work` happens in the database, whole or not at all. Then `finish` follows in this server's
// memory, whether or not the player is still there, and gives the answer.
template <class Work, class Finish>
void GuildSystem::Settle(const Asker& asker, std::map<int, Goods> players, Work work, Finish finish,
                         const char* failure) {
  // Ids come from messages and may be 0 or negative; no player is looked up for them. `work` still
  // sees such an id and has to refuse it by its own checks, as Kick does when the target has no
  // role.
  std::erase_if(players, [](const auto& player) { return player.first <= 0; });  // forged
  // The asker takes part in every deal. An entry he already has, such as the founding fee in
  // Create, is left as it is.
  players.try_emplace(asker.playerId);
  // The lambda copies the asker and owns `finish`, because it may run after this method has
  // returned. `failure` is the text for when the result holds no refusal.
  database->Settle("Guild", std::move(players), std::move(work),
                   [=, finish = std::move(finish)](const auto& result) {
                     if (result)
                       asker.answer(true, finish(*result));
                     else
                       asker.Refuse(result.RefusalOr(failure));
                   });
}

void GuildSystem::Create(const Asker& founder, const GuildCreateMessage& order) {
  const std::string name(Trim(order.guildName.value_or("")));
  // Trimmed and capitalised before the check, which knows only capitals: " abc " passes as "ABC".
  const std::string tag = ToUpper(Trim(order.guildTag.value_or("")));
  const std::string description(Trim(order.description.value_or("")));
  if (!IsValidGuildName(name))
    return founder.Refuse("Invalid guild name! (2-10 letters/numbers, space, _ - . $ + & ! #)");
  if (!IsValidGuildTag(tag))
    return founder.Refuse("TAG must be exactly 3 characters (A-Z, 0-9, _ - . $ + & ! #)!");
  // Counted in UTF-16 units, so a character outside the basic plane, such as most emoji, counts as
  // two.
  if (Utf16Length(description) > longestDescription)
    return founder.Refuse("Description is too long! (max 200)");
  // These checks use what the server has in memory and spare the database a hopeless order. They
  // do not settle the matter: the state can change before `work` runs, so cooldown and membership
  // are checked there again.
  if (founder.guildId) return founder.Refuse(alreadyInGuild);
  if (const int64_t seconds = CooldownOf(founder.playerId))
    return founder.Refuse(CooldownMessage(seconds));
  if (founder.client->Player()->Get<PlayerCurrency>()->gold < foundingFee)
    return founder.Refuse(Concat("Not enough gold! (Required: ", Amount(foundingFee), " gold)"));
  // Keeps a second guarded action of this player from starting meanwhile. `finish` captures a
  // copy, so the guard outlives this method and lasts until the deal's callback is gone.
  const auto action = ServerEconomyActionGuard::TryBegin(founder.playerId);
  if (!action) return founder.Refuse(busy);

  const int id = founder.playerId;
  // The fee is stated beside the founder's id, as what he pays in this deal; `work` itself takes
  // no gold.
  Settle(
      founder, {{id, {.gold = foundingFee}}},
      [=](Deal& deal) {
        RefuseDuringCooldown(deal.db, id);
        if (IsInGuild(deal.db, id)) throw Refusal(alreadyInGuild);
        return StoredGuild::Found(deal.db, name, tag, description, id);
      },
      [=, this, action = action](int guildId) {
        SetPlayerGuildTag(id, tag, guildId);
        return "Guild created successfully!";
      },
      "Error creating guild!");
}

void GuildSystem::Apply(const Asker& applicant, const GuildApplyMessage& order) {
  if (applicant.guildId) return applicant.Refuse(alreadyInGuild);
  if (const int64_t seconds = CooldownOf(applicant.playerId))
    return applicant.Refuse(CooldownMessage(seconds));
  // No other player is named, because an application changes nothing for the members of the guild.
  Settle(
      applicant, {},
      [guildId = order.guildId, id = applicant.playerId](Deal& deal) {
        RefuseDuringCooldown(deal.db, id);
        if (IsInGuild(deal.db, id)) throw Refusal(alreadyInGuild);
        const StoredGuild guild(deal.db, guildId);
        // An empty name is taken as the sign that there is no guild with the id from the message.
        if (guild.Name().empty()) throw Refusal("Guild application failed.");
        // REPLACE lets a second application to the same guild pass without a duplicate-key error.
        deal.db.Execute(
            "REPLACE INTO guild_applications (guild_id, player_id) VALUES (@guild, @id)",
            {{"guild", guildId}, {"id", id}});
        return guild.Name();
      },
      [](const std::string& guildName) {
        return Concat("You have applied to guild ", AsWritten(guildName), ".");
      });
}

void GuildSystem::Accept(const Asker& officer, const GuildAcceptMessage& order) {
  const int guildId = officer.guildId, applicant = order.applicantPlayerId;
  if (const int64_t seconds = CooldownOf(applicant))
    return officer.Refuse(Concat("Player still has guild cooldown: ", CooldownMessage(seconds)));
  struct Admission {
    std::string name, guildTag;
  };
  // The applicant is part of the deal because his membership changes, and he may be offline: his
  // name and state are read from the database, not from a ship.
  Settle(
      officer, {{applicant, {}}},
      [=, id = officer.playerId](Deal& deal) {
        StoredGuild guild(deal.db, guildId);
        if (!guild.IsManagedBy(id)) throw Refusal("You don't have permission to accept players!");
        // Counted inside the deal with the guild locked, so two officers accepting at once cannot
        // both fill the last place.
        if (guild.MemberCount() >= MaxGuildMembers) throw Refusal("Guild is full!");
        RefuseDuringCooldown(deal.db, applicant);
        // The officer's list may be old. Without this check a player could be put into a guild to
        // which he has no open application, and the next one catches him if he has joined another
        // guild since.
        if (!guild.HasApplicationOf(applicant))
          throw Refusal("This player no longer has an active application to your guild.");
        if (IsInGuild(deal.db, applicant)) throw Refusal("This player is already in a guild.");
        guild.ForgetApplicationOf(applicant);
        guild.Add(applicant, GuildRole::Member);
        return Admission{NameOf(deal.db, applicant), guild.Tag()};
      },
      [=, this](const Admission& admitted) {
        AddGuildLogEntry(guildId, Concat(admitted.name, " joined the guild."));
        SetPlayerGuildTag(applicant, admitted.guildTag, guildId);
        return Concat("You have accepted ", admitted.name, ".");
      });
}

void GuildSystem::Decline(const Asker& officer, const GuildDeclineMessage& order) {
  // The applicant is not named here, unlike in Accept, since only his application goes and his own
  // state stays as it was.
  Settle(
      officer, {},
      [=, id = officer.playerId, guildId = officer.guildId](Deal& deal) {
        StoredGuild guild(deal.db, guildId);
        if (!guild.IsManagedBy(id))
          throw Refusal("You don't have permission to reject applications!");
        guild.ForgetApplicationOf(order.applicantPlayerId);
      },
      [](auto) { return "Application rejected!"; });
}

void GuildSystem::Kick(const Asker& officer, const GuildKickMessage& order) {
  const int id = officer.playerId, guildId = officer.guildId, target = order.targetPlayerId;
  struct Removal {
    std::string name, officerName;
    int64_t cooldownEnd;
  };
  Settle(
      officer, {{target, {}}},
      [=](Deal& deal) {
        StoredGuild guild(deal.db, guildId);
        // Both roles come from the stored guild, so a promotion or departure since the officer's
        // window was drawn counts.
        const int role = guild.RoleOf(id), targetRole = guild.RoleOf(target);
        if (!GuildRole::Manages(role))
          throw Refusal("You don't have permission to remove players!");
        if (target == id) throw Refusal("You can't remove yourself!");
        if (targetRole == StoredGuild::None) throw Refusal(notInGuild);
        if (targetRole == GuildRole::Leader) throw Refusal("You can't remove the Leader!");
        // What remains for a co-leader to remove are diplomats and members; the leader may remove
        // co-leaders too.
        if (role == GuildRole::CoLeader && targetRole == GuildRole::CoLeader)
          throw Refusal("You can't remove the Co-Leader!");
        guild.Remove(target);
        // Names and cooldown are gathered here, because `finish` works in memory without this
        // database connection.
        return Removal{NameOf(deal.db, target), NameOf(deal.db, id),
                       BeginCooldown(deal.db, target, kickCooldown, "kicked")};
      },
      [=, this](const Removal& removed) {
        AddGuildLogEntry(guildId,
                         Concat(removed.name, " was kicked by ", removed.officerName, "."));
        EndMembership(target, removed.cooldownEnd);
        return "Player removed from guild!";
      });
}

void GuildSystem::Leave(const Asker& member, const GuildLeaveMessage&) {
  const int id = member.playerId, guildId = member.guildId;
  struct Farewell {
    std::string name;
    int64_t cooldownEnd;
  };
  Settle(
      member, {},
      [=](Deal& deal) {
        StoredGuild guild(deal.db, guildId);
        // Checked first, so that a guild is not left without its leader; he has to disband it or
        // hand it on.
        if (guild.LeaderId() == id)
          throw Refusal("Leader cannot leave! Disband the guild or transfer leadership.");
        // Memory said he was a member when Hear let him in, but the stored guild decides.
        if (guild.RoleOf(id) == StoredGuild::None) throw Refusal(inNoGuild);
        guild.Remove(id);
        return Farewell{NameOf(deal.db, id), BeginCooldown(deal.db, id, leaveCooldown, "left")};
      },
      [=, this](const Farewell& gone) {
        AddGuildLogEntry(guildId, Concat(gone.name, " left the guild."));
        EndMembership(id, gone.cooldownEnd);
        return "You left the guild!";
      });
}

// Only the leader has to wait before the next guild.
void GuildSystem::Disband(const Asker& leader, const GuildDisbandMessage&) {
  const int id = leader.playerId, guildId = leader.guildId;
  Settle(
      leader, {},
      [=](Deal& deal) {
        StoredGuild guild(deal.db, guildId);
        // Compared with the stored leader, so a co-leader cannot disband although he manages the
        // guild.
        if (guild.LeaderId() != id) throw Refusal("You are not the guild leader!");
        guild.Disband();
        return BeginCooldown(deal.db, id, leaveCooldown, "disbanded");
      },
      [=, this](int64_t cooldownEnd) {
        disbanded.insert(guildId);
        logs.erase(guildId);
        // The members are found by the guild id held in memory; an empty tag and guild 0 mark them
        // as guildless. The leader is among them, and his cooldown is set afterwards.
        for (auto& [playerId, player] : players)
          if (player.guildId == guildId) SetPlayerGuildTag(playerId, "", 0);
        players[id].cooldownEnd = cooldownEnd;
        return "Guild disbanded!";
      });
}

// The leader gives every role but his own, a co-leader only makes diplomats and members.
void GuildSystem::ChangeRole(const Asker& officer, const GuildChangeRoleMessage& order) {
  const int next = order.newRole;
  // Leader is not among the roles accepted here, so this order cannot hand over the leadership or
  // make a second leader.
  if (next != GuildRole::Member && next != GuildRole::CoLeader && next != GuildRole::Diplomat)
    return officer.Refuse("Invalid role!");
  Settle(
      officer, {},
      [=, id = officer.playerId, guildId = officer.guildId,
       target = order.targetPlayerId](Deal& deal) {
        StoredGuild guild(deal.db, guildId);
        const int role = guild.RoleOf(id), targetRole = guild.RoleOf(target);
        if (targetRole == StoredGuild::None) throw Refusal(notInGuild);
        // A co-leader may turn a member into a diplomat, but not a diplomat into a co-leader, nor
        // touch another co-leader. Giving a member the role he already has is refused to a
        // co-leader but passes for the leader. Nobody can change the leader's role, not even he
        // himself.
        const bool isAllowed = role == GuildRole::Leader
                                   ? targetRole != GuildRole::Leader
                                   : role == GuildRole::CoLeader && next != targetRole &&
                                         !GuildRole::Manages(targetRole) &&
                                         !GuildRole::Manages(next);
        if (!isAllowed) throw Refusal("You don't have permission for this role change!");
        guild.SetRole(target, next);
      },
      [](auto) { return "Role updated!"; });
}

void GuildSystem::DonateGold(const Asker& member, const GuildDonateMessage& order) {
  Donate(member, {.gold = order.amount});
}
void GuildSystem::DonatePearls(const Asker& member, const GuildDonatePearlsMessage& order) {
  Donate(member, {.pearls = order.amount});
}

// Serves both kinds of gift. The callers set either gold or pearls and leave the other at 0, so
// the sum of the two is simply the amount: 500 gold gives 500, and -5 pearls is refused as not
// positive.
void GuildSystem::Donate(const Asker& member, const Goods& gift) {
  const auto& purse = *member.client->Player()->Get<PlayerCurrency>();
  if (gift.gold + gift.pearls <= 0) return member.Refuse("Amount must be positive!");
  if (gift.gold > purse.gold) return member.Refuse("Not enough gold!");
  if (gift.pearls > purse.pearls) return member.Refuse("Not enough pearls!");
  // Held by `finish` as in Create, so that no second guarded action begins on the same purse
  // before this one is settled.
  const auto action = ServerEconomyActionGuard::TryBegin(member.playerId);
  if (!action) return member.Refuse(busy);

  const int id = member.playerId, guildId = member.guildId;
  // The gift beside the member's id is what he pays, and Receive adds the same amount to the
  // treasury. Both belong to one deal, so if he turns out not to be a member, neither happens.
  Settle(
      member, {{id, gift}},
      [=](Deal& deal) {
        StoredGuild guild(deal.db, guildId);
        if (guild.RoleOf(id) == StoredGuild::None) throw Refusal(inNoGuild);
        guild.Receive(gift.gold, gift.pearls);
        return NameOf(deal.db, id);
      },
      [=, action = action](const std::string& name) {
        const std::string amount = Amount(gift.gold + gift.pearls);
        // A gift without gold must be one of pearls, as the sum was found to be positive.
        if (gift.gold) {
          AddGuildLogEntry(guildId, Concat(name, " donated ", amount, " gold to guild treasury."));
          return Concat("Donation completed! +", amount, " gold");
        }
        AddGuildLogEntry(guildId, Concat(name, " donated ", amount, " pearls to guild treasury."));
        return Concat("Donation completed! +", amount, " pearls");
      });
}

void GuildSystem::SendGold(const Asker& officer, const GuildSendGoldMessage& order) {
  // A negative amount would otherwise pass the treasury check below, being smaller than any
  // balance.
  if (order.amount <= 0) return officer.Refuse("Amount must be positive!");
  const auto action = ServerEconomyActionGuard::TryBegin(officer.playerId);
  if (!action) return officer.Refuse(busy);

  const int id = officer.playerId, guildId = officer.guildId, target = order.targetPlayerId;
  struct Payment {
    std::string from, to;
  };
  // The receiver is named with empty goods, since he pays nothing; he is part of the deal because
  // his purse changes.
  Settle(
      officer, {{target, {}}},
      [=, amount = order.amount](Deal& deal) {
        StoredGuild guild(deal.db, guildId);
        if (!guild.IsManagedBy(id) && guild.LeaderId() != id)
          throw Refusal("You don't have permission to send gold!");
        // Gold goes only to players whom the stored guild lists as members, whatever id the
        // message carries.
        if (guild.RoleOf(target) == StoredGuild::None) throw Refusal(notInGuild);
        if (amount > guild.Gold())
          throw Refusal(Concat("Treasury does not have enough gold! (", Amount(guild.Gold()), ")"));
        const Goods payment{.gold = amount};
        // Tested against the receiver's state within the deal, before the treasury is touched,
        // since his purse has to hold the whole amount.
        if (!payment.FitInto(deal.StateOf(target))) throw Refusal("The purse is full!");
        // Taking from the treasury and giving to the player are one piece of work: the gold does
        // not leave without arriving.
        guild.PayGold(amount);
        deal.Give(target, payment);
        return Payment{NameOf(deal.db, id), NameOf(deal.db, target)};
      },
      [=, action = action, amount = Amount(order.amount)](const Payment& paid) {
        AddGuildLogEntry(guildId, Concat(paid.from, " sent ", amount, " gold to ", paid.to, "."));
        return "Gold sent!";
      });
}
