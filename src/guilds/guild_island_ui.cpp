/*
 * Takes in the island news on a client and keeps two things from it: the owner tags by island,
 * which are also written on the labels in the world, and the latest snapshot, from which the tab
 * is drawn. Connecting asks for the ownership map, and disconnecting empties what was kept.
 * Captures, attacks and the results of orders appear as notification lines.
 */
#include "guilds/guild_island_ui.h"

#include <algorithm>

#include "client/hud/reward_notification_ui.h"
#include "client/kit/palette.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "net/record.h"

static const Registered<GuildIslandUI> registered;

static constexpr double snapshotDelay = 1.1;  // after an order

GuildIslandUI* GuildIslandUI::Instance() { return World::Current().FindFirst<GuildIslandUI>(); }

void GuildIslandUI::OnStart() {
  if (GetWorld().headless) return;
  HandleNews();
  NetClient& client = NetClient::Current();
  client.connected.Add(*this, [&client] { client.Send(GuildIslandRequestOwnershipMessage{}); });
  client.disconnected.Add(*this, [this](auto&) { Forget(); });
}

const std::string& GuildIslandUI::OwnerOf(const std::string& islandId) const {
  // Static, because the function returns a reference that must outlive the call.
  static const std::string nobody;
  const auto found = ownerTagByIsland.find(islandId);
  return found == ownerTagByIsland.end() ? nobody : found->second;
}

// Sentences are translated around their numbers.
static std::string WithNumbersAsWritten(std::string_view text) {
  std::string result;
  while (!text.empty()) {
    const size_t begin = std::min(text.find_first_of("0123456789"), text.size());
    result += text.substr(0, begin);
    text.remove_prefix(begin);
    // The run may end in commas that belong to the sentence. In "1,500, wait" it is first
    // "1,500,", then gives back the last comma, so "1,500" is wrapped and ", wait" stays open to
    // translation.
    size_t end = std::min(text.find_first_not_of("0123456789,"), text.size());
    while (end > 0 && text[end - 1] == ',') --end;
    if (end > 0) result += AsWritten(text.substr(0, end));
    text.remove_prefix(end);
  }
  return result;
}

void GuildIslandUI::HandleNews() {
  NetClient& client = NetClient::Current();
  client.Handle<GuildIslandOwnershipMapMessage>(*this, [this](auto& map) {
    ownerTagByIsland.clear();
    if (map.entries)
      for (const auto& entry : *map.entries)
        SetOwner(entry.islandId.value_or(""), entry.ownerTag.value_or(""));
  });
  client.Handle<GuildIslandCapturedMessage>(*this, [this](auto& news) {
    const std::string island = news.islandId.value_or(""), tag = news.newOwnerTag.value_or("");
    RewardNotificationUI::ShowLine(Concat("The island ", AsWritten(island), " was captured by ",
                                          AsWritten(tag.empty() ? "?" : tag), "!"));
    SetOwner(island, tag);
  });
  client.Handle<GuildIslandAttackToastMessage>(*this, [](auto& news) {
    RewardNotificationUI::ShowLine(
        Concat("Guild Island ", AsWritten(news.islandId.value_or("")), " is under attack!"),
        Palette::amber);
  });
  client.Handle<GuildIslandSnapshotMessage>(*this, [this](auto& snapshot) {
    lastSnapshot = std::move(snapshot);
    RefreshTab();
  });
  client.Handle<GuildIslandActionResultMessage>(*this, [this](auto& result) {
    RewardNotificationUI::ShowLine(WithNumbersAsWritten(result.message.value_or("")),
                                   result.success ? Palette::green : Palette::red);
    // A success while this routine still runs starts no second one, so quick orders share one
    // request.
    if (result.success && tab && !freshSnapshot.IsRunning())
      freshSnapshot = After(snapshotDelay,
                            [] { NetClient::Current().Send(GuildIslandSubscribeMessage{true}); });
  });
}

void GuildIslandUI::SetOwner(const std::string& islandId, const std::string& tag) {
  // A message without an island id arrives here as an empty string.
  if (islandId.empty()) return;
  ownerTagByIsland[islandId] = tag;
  if (Object* label = GetWorld().FindAny(Concat(islandId, " txt"), true))
    Element(label).Write(IsBlank(tag) ? "" : tag);
}

// The next player at this computer may belong to another guild.
void GuildIslandUI::Forget() {
  // Otherwise the delayed request could still go out after the connection has ended.
  freshSnapshot.Stop();
  lastSnapshot = {};
  selectedIslandId.clear();
  // The loop walks the old map, moved out of the member, while SetOwner fills the member anew with
  // empty tags and blanks the labels.
  for (const auto& [islandId, tag] : std::exchange(ownerTagByIsland, {})) SetOwner(islandId, "");
  RefreshTab();
}
