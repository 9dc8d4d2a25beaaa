/*
 * Runs the guild window on the client: its tabs, lists and popups, and the buttons that send
 * orders to the server. Answers come in through the handlers set up in OnCreate, and ShowGuild
 * redraws the guild's pages from the last GuildInfoResponseMessage, which is kept in guild. An
 * order does not change the page by itself: the server's answer, or a new tag on the player's
 * ship, makes the window ask again. At a disconnect Forget brings everything back to the blank
 * state.
 */
#include "guilds/guild_ui.h"

#include <algorithm>

#include "client/hud/reward_notification_ui.h"
#include "client/kit/dialog.h"
#include "client/kit/status_line.h"
#include "client/shell/login_manager.h"
#include "engine/clock.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/input_field.h"
#include "engine/ui/operation.h"
#include "engine/ui/text.h"
#include "engine/world.h"
#include "guilds/guild_island_ui.h"
#include "guilds/guild_names.h"
#include "net/net_client.h"
#include "net/net_identity.h"
#include "net/record.h"
#include "world/ship_identity.h"

static const Registered<GuildUI> registered;
static const OfferedOperation operations[] = {
    {"GuildUI.TogglePanel", &GuildUI::TogglePanel},
    {"GuildUI.DoSearch", &GuildUI::DoSearch},
    {"GuildUI.DoCreate", &GuildUI::DoCreate},
    {"GuildUI.DoDonate", &GuildUI::DoDonate},
    {"GuildUI.DoDonatePearls", &GuildUI::DoDonatePearls},
    {"GuildUI.DoLeave", &GuildUI::DoLeave},
    {"GuildUI.DoDisband", &GuildUI::DoDisband},
    {"GuildUI.RequestApplications", &GuildUI::RequestApplications},
};

// Counted separately for each kind of order, through cooldowns.
static constexpr double pauseBetweenOrders = 1.5;
static constexpr double refreshDelay = 1.6;  // the server answers one such question a second

namespace {
constexpr struct {
  const char* name;
  Color color;
} ranks[] = {{"Member", {1, 1, 1}},
             {"Leader", {1, 0.85f, 0.2f}},
             {"Co-Leader", {0.4f, 0.8f, 1}},
             {"Diplomat", {0.6f, 0.9f, 0.4f}}};

// The role's number is the index, so the order of ranks must follow the numbers the server sends.
// A number outside the table, such as -1 or 4, is shown as a plain member.
auto& RankOf(int role) { return ranks[role >= 0 && role < int(std::size(ranks)) ? role : 0]; }

void ShowRank(const Element& label, int role) {
  label.Say(RankOf(role).name).Get<Text>()->color = RankOf(role).color;
}

std::string WithId(int id, const std::optional<std::string>& name) {
  return Concat("(", id, ") ", name.value_or(""));
}
// Sentences are translated around them.
std::string Amount(int64_t value) { return AsWritten(FormatGrouped(value)); }
std::string Percent(float value) { return AsWritten(FormatAtMost(value, 1)); }

std::string Duration(int64_t seconds) {
  // A wait that is just running out, or could not be read, shows as "1s" and not as "0s".
  seconds = std::max<int64_t>(seconds, 1);
  // 3725 seconds are 1 hour, 62 % 60 = 2 minutes and 5 seconds, shown as "1h 2m", since seconds
  // are left out once there are hours. 125 seconds give "2m 5s" and 120 give "2m".
  const int64_t hours = seconds / 3600, minutes = seconds / 60 % 60, rest = seconds % 60;
  if (hours) return minutes ? Concat(hours, "h ", minutes, "m") : Concat(hours, "h");
  if (!minutes) return Concat(rest, "s");
  return rest ? Concat(minutes, "m ", rest, "s") : Concat(minutes, "m");
}

// The server tells a cool-down in seconds, somewhere in its answer.
std::string Readable(const std::optional<std::string>& answer) {
  constexpr std::string_view mark = GuildCooldownMessagePrefix;
  const std::string text = answer.value_or("");
  const size_t begin = text.find(mark);
  // Most answers need no change: only the mark calls for the rewriting below.
  if (begin == text.npos) return text;
  const size_t digits = begin + mark.size();
  // If the digits run to the end of the text, the search finds nothing, and min turns that into
  // the text's length. The mark followed by 90 thus becomes "You can join or create a guild again
  // in 1m 30s.", with whatever stood before and after it kept.
  const size_t end = std::min(text.find_first_not_of("0123456789", digits), text.size());
  const int64_t seconds = ParseNumber<int64_t>(text.substr(digits, end - digits)).value_or(0);
  return Concat(text.substr(0, begin), "You can join or create a guild again in ",
                AsWritten(Duration(seconds)), ".", text.substr(end));
}

void Notify(const std::string& text, bool isGood) {
  // An answer without text shows no line at all.
  if (!IsBlank(text)) RewardNotificationUI::ShowLine(text, isGood ? Palette::green : Palette::red);
}
}  // namespace

// This is the role from the last guild answer, so after a change it lags behind until ShowGuild
// runs again.
int GuildUI::CachedMyRole() {
  const auto* window = World::Current().FindFirst<GuildUI>(true);
  return window ? window->guild.myRole : GuildRole::Member;
}

void GuildUI::OnCreate() {
  const Element canvas(GetObject());
  window = canvas("GuildPanel").Get<Window>();
  tabs = canvas("GuildPanel").Get<Tabs>();
  status = canvas("CreateContent")("StatusText").Get<StatusLine>();
  applicationsPopup = canvas("ApplicationsPopup").Get<Window>();
  sendGoldPopup = canvas("SendGoldPopup").Get<Dialog>();
  tabs->chosen.Add(*this, [this](int tab) { OnTabChosen(tab); });
  SetupLists();
  // ShowGuild fills two of the lists and may choose another tab, which closes the popups. The
  // lists, the popups and the tab handler must therefore be in place before it.
  ShowGuild({});

  NetClient& client = NetClient::Current();
  client.disconnected.Add(*this, [this](auto&) { Forget(); });
  client.Handle<GuildSearchResponseMessage>(*this, [this](auto& answer) {
    // No list at all is different from an empty one: the results shown before stay.
    if (!answer.results) return;
    // Until the first answer this place invites the player to search. From then on an empty list
    // means that nothing matched.
    Element{GetObject()}("ResultsScroll")("EmptyState").Say("No guild found.");
    results.Show(*answer.results);
  });
  client.Handle<GuildCreateResponseMessage>(*this, [this](auto& answer) {
    if (!answer.success) return status->Tell(Readable(answer.message), Palette::red);
    // Set ahead of the guild's full data, because OfferTabs goes by it, and the guild's tab has to
    // be offered before it is chosen.
    guild.inGuild = true;
    OfferTabs();
    tabs->Choose(MyGuild);
  });
  client.Handle<GuildApplyResponseMessage>(*this, [](auto& answer) {
    const std::string text = Readable(answer.message);
    // The server's own words come first. The fixed sentences stand in when it sent none.
    Notify(!IsBlank(text)   ? text
           : answer.success ? "Application sent!"
                            : "Guild application failed.",
           answer.success);
  });
  client.Handle<GuildInfoResponseMessage>(*this,
                                          [this](auto& answer) { ShowGuild(std::move(answer)); });
  client.Handle<GuildApplicationsResponseMessage>(*this, [this](auto& answer) {
    // A missing list is shown as an empty one, so old applicants do not stay on display.
    applications.Show(answer.applications.value_or(std::vector<GuildApplicationEntry>()));
  });
  client.Handle<GuildActionResponseMessage>(*this,
                                            [this](auto& answer) { OnActionResponse(answer); });
}

void GuildUI::OnStart() {
  if (auto* islands = GuildIslandUI::Instance())
    islands->Build(*Element(GetObject())("IslandsContent").Get());
}

// Whoever else is concerned hears of an officer's decision only by his own ship's tag. At a login
// it comes before the world opens.
void GuildUI::OnUpdate() {
  const NetIdentity* ship = LocalPlayer();
  const std::string tag = ship ? ship->Get<ShipIdentity>()->guildTag : "";
  if (tag == ownTag) return;
  // Noted even while the world is still closed, so the tag a player logs in with is not greeted
  // later as a new guild.
  ownTag = tag;
  if (!LoginManager::IsGameplayReady()) return;
  if (!tag.empty())
    Notify(Concat("Welcome to the guild ", AsWritten(Concat("[", tag, "]")), "!"), true);
  // Reached for a lost tag too: that gets no message here, but the page must change.
  RefreshGuild();
}

void GuildUI::SetupLists() {
  const Element canvas(GetObject());
  results.Setup(canvas("ResultsScroll")("Content"), "SearchRowTemplate", &GuildSearchEntry::guildId,
                [this](const Element& row, const GuildSearchEntry& found) {
                  row("Name").Write(WithId(found.guildId, found.guildName));
                  row("Tag").Write(Concat("[", found.guildTag.value_or(""), "]"));
                  row("Size").Write(Concat(found.memberCount, "/", MaxGuildMembers));
                  // The click comes long after this function has ended, so it keeps a copy of the
                  // id and not a reference to the entry.
                  row("Apply").Click(
                      *this, [this, id = found.guildId] { Order("apply", GuildApplyMessage{id}); });
                });
  canvas("ResultsScroll")("EmptyState")
      .Say("Search for a name or tag, or leave both empty to see the largest guilds.")
      .Show(true);
  members.Setup(
      canvas("MembersScroll")("Content"), "MyGuildMemberRowTemplate",
      [](const MemberRow& row) { return row.member.playerId; },
      [this](const Element& row, const MemberRow& shown) { FillMemberRow(row, shown); });
  applications.Setup(
      canvas("AppScroll")("Content"), "ApplicationsRowTemplate", &GuildApplicationEntry::playerId,
      [this](const Element& row, const GuildApplicationEntry& applicant) {
        const int id = applicant.playerId;
        row("Name").Write(applicant.playerName.value_or(""));
        // Both buttons share one cool-down over all rows, so a second decision within 1.5 seconds
        // is not sent.
        row("Accept").Click(*this, [this, id] { Order("decide", GuildAcceptMessage{id}); });
        row("Decline").Click(*this, [this, id] { Order("decide", GuildDeclineMessage{id}); });
      });
  // Log entries have no number of their own, so the whole entry serves as its key.
  logbook.Setup(canvas("GuildLogScroll")("Content"), "GuildLogRowTemplate", std::identity(),
                [](const Element& row, const GuildLogEntry& entry) {
                  row("Time").Write(entry.createdAtUnix > 0
                                        ? FormatLocalTime(entry.createdAtUnix, "[%H:%M:%S]")
                                        : "[--:--:--]");
                  row("Event").Say(entry.text.value_or(""));
                });
}

void GuildUI::FillMemberRow(const Element& row, const MemberRow& shown) {
  const auto& [member, myRole] = shown;
  row("Online").Get<Image>()->color = member.isOnline ? Palette::green : Color(0.33f, 0.33f, 0.33f);
  row("Name").Write(WithId(member.playerId, member.playerName)).Get<Text>()->color =
      member.isOnline ? Palette::cream : Palette::faded;
  ShowRank(row("RankText"), member.role);

  // A leader has power over everyone who is not a leader, so not over himself. A co-leader has it
  // only over those whose role does not manage the guild.
  const bool isLeading = myRole == GuildRole::Leader && member.role != GuildRole::Leader;
  const bool isHelping = myRole == GuildRole::CoLeader && !GuildRole::Manages(member.role);
  // The button for the role a member already has is hidden: a leader looking at a diplomat sees
  // SetCo and SetMem, but not SetDip.
  const auto offerRole = [&](const char* button, int role, bool isAllowed) {
    row(button)
        .Show(isAllowed && member.role != role)
        .Click(*this, [this, id = member.playerId, role] {
          Order("role", GuildChangeRoleMessage{id, role});
        });
  };
  // A co-leader can name diplomats but no second co-leader.
  offerRole("SetCo", GuildRole::CoLeader, isLeading);
  offerRole("SetDip", GuildRole::Diplomat, isLeading || isHelping);
  offerRole("SetMem", GuildRole::Member, isLeading || isHelping);
  // This goes by the viewer's role alone, so an officer sees it in every row, his own included.
  row("Gold")
      .Show(GuildRole::Manages(myRole))
      .Click(*this, [this, id = member.playerId, name = member.playerName.value_or("")] {
        AskToSendGold(id, name);
      });
  row("Kick").Show(isLeading || isHelping).Click(*this, [this, id = member.playerId] {
    Order("kick", GuildKickMessage{id});
  });
}

void GuildUI::TogglePanel() {
  if (window->IsOpen()) return window->Close();
  if (!LocalPlayer()) return;
  // Shares its cool-down with OnTabChosen, so going on to the guild's tab right after opening does
  // not ask a second time.
  if (cooldowns["guild"].TryBegin(pauseBetweenOrders)) AskForGuild();
  window->Open();
  tabs->Choose(Search);
}

void GuildUI::OnTabChosen(int tab) {
  applicationsPopup->Close();
  sendGoldPopup->Close();
  // The tabs from MyGuild on show the guild's data, so this comparison relies on the order of the
  // tabs' numbers.
  if (tab >= MyGuild && cooldowns["guild"].TryBegin(pauseBetweenOrders)) AskForGuild();
  if (auto* islands = GuildIslandUI::Instance())
    tab == Islands ? islands->OnTabOpened() : islands->OnTabClosed();
}

void GuildUI::OfferTabs() {
  // In the order of the tabs from Search to Logbook. The second is for players without a guild,
  // and the fourth needs a guild that holds at least one island.
  const bool isOffered[] = {true, !guild.inGuild, guild.inGuild,
                            guild.inGuild && guild.ownedIslandCount > 0, guild.inGuild};
  for (int tab = Search; tab <= Logbook; ++tab) tabs->Offer(tab, isOffered[tab]);
  // The open tab may just have been withdrawn: a player kicked while reading his guild's page
  // lands on the search, and one accepted while filling in the founding form lands on his guild.
  if (!isOffered[tabs->Current()]) tabs->Choose(guild.inGuild ? MyGuild : Search);
}

void GuildUI::ShowGuild(GuildInfoResponseMessage next) {
  // Replaced as a whole, so nothing of a former guild is left over.
  guild = std::move(next);
  OfferTabs();

  const Element page = Element(GetObject())("MyGuildContent");
  const bool isIn = guild.inGuild, isLeader = guild.myRole == GuildRole::Leader;
  page("Plates").Show(isIn);
  // A leader gets the button to disband in place of the one to leave.
  page("LeaveBtn").Show(isIn && !isLeader);
  page("DisbandBtn").Show(isIn && isLeader);
  page("AppsBtn").Show(isIn && GuildRole::Manages(guild.myRole));
  if (isIn) {
    page("MyGName").Write(WithId(guild.guildId, guild.guildName));
    page("MyGTag").Write(Concat("[", guild.guildTag.value_or(""), "]"));
    const std::string description = guild.description.value_or("");
    page("MyGDescription").Write(description).Show(!IsBlank(description));
    page("Gains").Say(Concat("Islands: ", Amount(guild.ownedIslandCount),
                             "  |  Market Discount: ", Percent(guild.marketDiscountPercent),
                             "%  |  NPC DMG: +", Percent(guild.npcDamageBonusPercent), "%"));
    page("Treasury").Say(Concat("Gold: ", Amount(guild.treasury)));
    page("TreasuryPearls").Say(Concat("Pearls: ", Amount(guild.treasuryPearls)));
    page("MembersCount")
        .Say(Concat("Members: ", Amount(guild.memberCount), "/", Amount(guild.maxMembers)));
    page("OnlineCount")
        .Say(Concat("Online: ", Amount(guild.onlineCount), "/", Amount(guild.maxMembers)));
    ShowRank(page("MyRank"), guild.myRole);
  }

  // Done without a guild as well: the blank message has no members and no log, which empties both
  // lists.
  std::vector<MemberRow> rows;
  for (auto& member : guild.members.value_or(std::vector<GuildMemberEntry>()))
    rows.push_back({member, guild.myRole});
  members.Show(rows);
  logbook.Show(guild.logEntries.value_or(std::vector<GuildLogEntry>()));
}

void GuildUI::OnActionResponse(const GuildActionResponseMessage& answer) {
  Notify(Readable(answer.message), answer.success);
  if (answer.success) RefreshGuild();
  // Asked for after a failure too, since the list on display may be what was out of date.
  AskForApplications();
  // Further answers put the late question off, so only one is pending however many orders were
  // given in a row.
  laterApplications.Stop();
  laterApplications = After(refreshDelay, [this] { AskForApplications(); });
}

// The next player on this computer must not see them.
void GuildUI::Forget() {
  // Stopped first, so that no late question goes out after the connection has ended.
  laterGuild.Stop();
  laterApplications.Stop();
  // ShowGuild renews only the members and the logbook. The search results and the applications
  // have to be reset here.
  SetupLists();
  ShowGuild({});
  GetWorld().ForEach<InputField>(
      [this](InputField& field) {
        // The loop meets the input fields of the whole world, and those outside this window must
        // keep their text.
        if (field.GetObject().GetAbove<GuildUI>() == this) field.SetText("");
      },
      true);
}

InputField& GuildUI::Input(const char* name) const {
  // The name must be that of an input field inside the guild window.
  return *Element(window->GetObject())(name).Get<InputField>();
}

template <class M>
void GuildUI::Order(Cooldowns::Action action, const M& message) {
  // An order that comes too soon is dropped, not kept for later. Different actions do not hold
  // each other up, so a kick can follow a change of role at once.
  if (cooldowns[action].TryBegin(pauseBetweenOrders)) NetClient::Current().Send(message);
}

void GuildUI::DoSearch() {
  // Both fields may be empty: the server then matches every guild and sends the 20 with the most
  // members.
  Order("search", GuildSearchMessage{std::string(Trim(Input("InputName").GetText())),
                                     ToUpper(Trim(Input("InputTag").GetText()))});
}

void GuildUI::DoCreate() {
  // The pause begins before the checks, so a name refused here also has to wait for its next try.
  if (!cooldowns["create"].TryBegin(pauseBetweenOrders)) return;
  const std::string name(Trim(Input("CrName").GetText()));
  const std::string tag = ToUpper(Trim(Input("CrTag").GetText()));
  if (!IsValidGuildName(name)) return status->Tell("Name must be 2-10 safe chars!", Palette::red);
  if (!IsValidGuildTag(tag)) return status->Tell("TAG must be 3 safe chars!", Palette::red);
  NetClient::Current().Send(
      GuildCreateMessage{name, tag, std::string(Trim(Input("CrDesc").GetText()))});
  // This stays until the server answers: a refusal writes over it in red, a success moves on to
  // the guild's tab.
  status->Tell("Creating...", Palette::faded);
}

template <class M>
void GuildUI::Donate(const char* input, Cooldowns::Action action) {
  if (!cooldowns[action].TryBegin(pauseBetweenOrders)) return;
  const auto amount = ParseNumber<int64_t>(Input(input).GetText());
  // Empty, unreadable, zero and negative input all end here. The field is emptied only after
  // sending, so the player can correct what he typed.
  if (amount.value_or(0) <= 0) return;
  NetClient::Current().Send(M{*amount});
  Input(input).SetText("");
}

// Gold and pearls have separate cool-downs, so both can be given one right after the other.
void GuildUI::DoDonate() { Donate<GuildDonateMessage>("DonateInput", "donate"); }
void GuildUI::DoDonatePearls() {
  Donate<GuildDonatePearlsMessage>("DonatePearlsInput", "donate pearls");
}

void GuildUI::AskToSendGold(int playerId, const std::string& name) {
  sendGoldPopup->AskText(*this, "Send gold to: " + AsWritten(name), 19,
                         [this, playerId](const std::string& typed) {
                           const auto amount = ParseNumber<int64_t>(typed);
                           // An amount that cannot be used opens the popup again instead of
                           // sending anything.
                           if (amount.value_or(0) <= 0) return sendGoldPopup->Open();
                           Order("send gold", GuildSendGoldMessage{playerId, *amount});
                         });
}

void GuildUI::DoLeave() { Order("leave", GuildLeaveMessage{}); }

void GuildUI::DoDisband() {
  // The order is sent only from the dialog's callback. The sums in the question are those of the
  // last guild answer and may lag behind the treasury.
  const auto disband = [this] { Order("disband", GuildDisbandMessage{}); };
  Dialog::Shared().Ask(*this,
                       Concat("Disband ", AsWritten(guild.guildName.value_or("")),
                              "? The guild and its ", Amount(guild.treasury), " gold and ",
                              Amount(guild.treasuryPearls), " pearls will be lost."),
                       disband);
}

void GuildUI::RequestApplications() {
  if (!cooldowns["applications"].TryBegin(pauseBetweenOrders)) return;
  // The popup must be open before the question, because AskForApplications sends nothing while it
  // is closed.
  applicationsPopup->Open();
  AskForApplications();
}

void GuildUI::AskForGuild() { NetClient::Current().Send(GuildInfoRequestMessage{}); }

void GuildUI::RefreshGuild() {
  // The first question may fall into the server's one-second limit and be dropped, so a second
  // follows. If one was answered at 0 seconds and a refresh comes at 0.5, that one is lost, but
  // its repeat at 2.1 gets through.
  AskForGuild();
  laterGuild.Stop();
  laterGuild = After(refreshDelay, [this] { AskForGuild(); });
}

void GuildUI::AskForApplications() {
  // A late question thus comes to nothing if the player has closed the popup meanwhile.
  if (applicationsPopup->IsOpen()) NetClient::Current().Send(GuildApplicationsRequestMessage{});
}
