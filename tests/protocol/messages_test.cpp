/*
 * Sends the listed messages through the wire format and back. Fill puts chosen extremes into a
 * message at every depth, Writer and Reader carry it over, and Same compares the two field by
 * field. The second test uses the same filling to find the messages with texts and checks that one
 * letter too many is refused.
 */
#include <gtest/gtest.h>

#include <limits>

#include "net/message.h"
#include "net/record.h"
#include "protocol/chat_messages.h"
#include "protocol/event_map_messages.h"
#include "protocol/guild_island_messages.h"
#include "protocol/guild_messages.h"
#include "protocol/login_messages.h"
#include "protocol/notice_messages.h"
#include "protocol/presence_messages.h"
#include "protocol/ranking_messages.h"

namespace {
// Carries the types alone, so that ForEachOf can unpack them without having an object of each. A
// message missing from the list below is not tested.
template <class... M>
struct TypeList {};
using AllMessages = TypeList<
    NonceRequestMessage, NonceResponseMessage, LoginMessage, LoginResponseMessage, RegisterMessage,
    RegisterResponseMessage, LoadingProgressMessage, PlayerDataReadyMessage, LogoutRequestMessage,
    LogoutCancelMessage, LogoutCountdownMessage, PlayerDeathMessage, RespawnRequestMessage,
    RespawnResponseMessage, ResyncRequestMessage, ThinBotMoveMessage, GuildCreateMessage,
    GuildSearchMessage, GuildApplyMessage, GuildAcceptMessage, GuildDeclineMessage,
    GuildKickMessage, GuildLeaveMessage, GuildInfoRequestMessage, GuildApplicationsRequestMessage,
    GuildDisbandMessage, GuildChangeRoleMessage, GuildDonateMessage, GuildDonatePearlsMessage,
    GuildSendGoldMessage, GuildCreateResponseMessage, GuildSearchResponseMessage,
    GuildApplyResponseMessage, GuildInfoResponseMessage, GuildApplicationsResponseMessage,
    GuildActionResponseMessage, GuildTagUpdateMessage, GuildIslandSubscribeMessage,
    GuildIslandSetNotifyMessage, GuildIslandRepairMessage, GuildIslandRepairAllMessage,
    GuildIslandUpgradeMessage, GuildIslandBuildTowerMessage, GuildIslandRequestOwnershipMessage,
    GuildIslandSnapshotMessage, GuildIslandActionResultMessage, GuildIslandCapturedMessage,
    GuildIslandOwnershipMapMessage, GuildIslandAttackToastMessage, BattlePointsRequestMessage,
    BattlePointsLeaderboardRequestMessage, BattlePointsUpdateMessage,
    BattlePointsLeaderboardResponseMessage, HallOfFameRequestMessage,
    HallOfFameMyRankRequestMessage, HallOfFameResponseMessage, HallOfFameMyRankResponseMessage,
    ChatSendMessage, ChatBroadcastBatchMessage, ChatWhisperReceiveMessage, ChatReceiveMessage,
    ShipSpyRequestMessage, ShipSpyResponseMessage, TropicalLeaveRequestMessage,
    TropicalCancelMessage, TropicalCountdownMessage, TropicalStateMessage, TropicalBossEventMessage,
    PvpKillMessage, AdmiralSpawnAnnouncementMessage, WebShopRewardMessage>;

// Calls `check` with an empty record of every type.
template <class... M>
void ForEachOf(TypeList<M...>, auto&& check) {
  (check(M{}), ...);
}

// What to put into every field, at every depth.
struct Filling {
  // `hasTexts` and `hasArrays` decide whether those fields are set at all, which is different from
  // being set with length 0. `isHighest` picks the largest or the lowest number.
  bool hasTexts, hasArrays, isHighest;
  size_t textLength, arrayLength;
};

// Chooses by type and calls itself for whatever lies inside. The optional text must be tested
// before the general optional, which is treated as an array and filled item by item. Anything left
// over is taken for a record and walked field by field.
template <class T>
void Fill(T& value, const Filling& with) {
  if constexpr (std::is_arithmetic_v<T>) {
    // `lowest` and not `min`, which for floating-point types is the smallest positive number. For
    // a bool the two ends are true and false.
    value = with.isHighest ? std::numeric_limits<T>::max() : std::numeric_limits<T>::lowest();
  } else if constexpr (std::is_same_v<T, Vec3>) {
    Fill(value.x, with), Fill(value.y, with), Fill(value.z, with);
  } else if constexpr (std::is_same_v<T, std::optional<std::string>>) {
    if (with.hasTexts) value = std::string(with.textLength, 'x');
  } else if constexpr (wire::isOptional<T>) {
    // Leaves the field as it is, so it is absent only in a message that has not been filled
    // before.
    if (!with.hasArrays) return;
    value.emplace(with.arrayLength);
    for (auto& item : *value) Fill(item, with);
  } else {
    boost::pfr::for_each_field(value, [&](auto& field) { Fill(field, with); });
  }
}

// Compares by structure, so a record needs no comparison operator of its own. Two optionals are
// the same if both are empty, or if both are set with the same content.
template <class T>
bool Same(const T& a, const T& b) {
  if constexpr (wire::isOptional<T>) {
    return a.has_value() == b.has_value() && (!a || Same(*a, *b));
  } else if constexpr (wire::isArray<T>) {
    // Given both ends of both arrays, `equal` also returns false for different lengths.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), Same<typename T::value_type>);
  } else if constexpr (Record<T>) {
    bool same = true;
    // `i` carries its value in its type, which lets `std::get` pick the matching field of `b` at
    // compile time.
    boost::pfr::for_each_field(a, [&, fields = boost::pfr::structure_tie(b)](auto& field, auto i) {
      same = same && Same(field, std::get<i>(fields));
    });
    return same;
  } else {
    return a == b;
  }
}
}  // namespace

TEST(Messages, ArriveAsTheyWereSent) {
  ForEachOf(AllMessages(), []<class M>(M) {
    // The fillings run from nothing set, through texts and arrays that are set but empty, to the
    // longest text allowed. The third has arrays without texts and the lowest numbers, so negative
    // values are covered as well.
    for (const Filling& filling : {Filling{false, false, false, 0, 0},
                                   {true, true, true, 0, 0},
                                   {false, true, false, 0, 2},
                                   {true, true, true, 7, 2},
                                   {true, true, true, longestText, 1}}) {
      M sent{};
      Fill(sent, filling);
      Writer out;
      out.Write(sent);
      Reader in(out.Bytes(), true);
      EXPECT_TRUE(Same(in.Read<M>(), sent)) << ClassNameOf<M>();
      // A reader that stops early could still give equal fields, so the bytes must also be used
      // up.
      EXPECT_EQ(in.BytesLeft(), 0u) << ClassNameOf<M>();
    }
  });
}

TEST(Messages, AreNotSentWithATextTooLong) {
  ForEachOf(AllMessages(), []<class M>(M message) {
    // Refills the same message with texts of the given length and returns its encoded size.
    // Numbers and array lengths stay the same between calls, so a difference in size comes from
    // the texts.
    auto sizeWithTextsOf = [&](size_t length) {
      Fill(message, {true, true, true, length, 1});
      Writer out;
      return EncodeMessage(out, message).size();
    };
    // Leaves the lambda for this one type, and the next type is still tested.
    if (sizeWithTextsOf(0) == sizeWithTextsOf(1)) return;  // it has none
    EXPECT_THROW(sizeWithTextsOf(longestText + 1), WireError) << ClassNameOf<M>();
  });
}
