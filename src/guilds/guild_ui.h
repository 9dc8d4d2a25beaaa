#pragma once
#include "client/kit/element.h"
#include "client/kit/rows.h"
#include "client/kit/tabs.h"
#include "client/kit/window.h"
#include "engine/cooldown.h"
#include "protocol/guild_messages.h"

class Dialog;
class InputField;
class StatusLine;

// The guilds' window: to look for a guild or found one, and the player's own with its members,
// treasury and logbook. It asks, and shows what the server answers; nothing changes before that.
class GuildUI : public Component {
 public:
  static int CachedMyRole();  // a GuildRole, as last heard; without a guild that of a member

  // What the buttons do. A second press within 1.5 seconds is ignored.
  void TogglePanel();
  void DoSearch();
  void DoCreate();
  void DoDonate();
  void DoDonatePearls();
  void DoLeave();
  void DoDisband();
  void RequestApplications();

  void OnCreate() override;
  void OnStart() override;
  void OnUpdate() override;

 private:
  enum Tab { Search, Create, MyGuild, Islands, Logbook };
  struct MemberRow {
    GuildMemberEntry member;
    int myRole;  // decides which buttons there are
    bool operator==(const MemberRow&) const = default;
  };

  void SetupLists();
  void FillMemberRow(const Element& row, const MemberRow& shown);
  void OnTabChosen(int tab);
  void OfferTabs();
  void ShowGuild(GuildInfoResponseMessage next);
  void OnActionResponse(const GuildActionResponseMessage& answer);
  void Forget();

  void AskForGuild();   // at once
  void RefreshGuild();  // and once more, as the server may have heard such a question just before
  void AskForApplications();
  void AskToSendGold(int playerId, const std::string& name);
  InputField& Input(const char* name) const;
  template <class M>
  void Donate(const char* input, Cooldowns::Action action);
  template <class M>
  void Order(Cooldowns::Action action, const M& message);

  Ref<Window> window, applicationsPopup;
  Ref<Tabs> tabs;
  Ref<StatusLine> status;
  Ref<Dialog> sendGoldPopup;
  Rows<GuildSearchEntry> results;
  Rows<MemberRow> members;
  Rows<GuildApplicationEntry> applications;
  Rows<GuildLogEntry> logbook;

  GuildInfoResponseMessage guild;  // as last heard
  std::string ownTag;              // as seen on the ship
  Cooldowns cooldowns;
  RoutineHandle laterGuild, laterApplications;
};
