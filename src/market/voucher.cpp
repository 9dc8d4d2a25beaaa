/*
 * Brings a typed code into one form and claims it for a player within a deal. TryClaimVoucher
 * locks the voucher's row, checks its dates, the player's earlier claim and the claim limit,
 * records the claim, and only then gives the goods. Every refusal is thrown before the claim is
 * written.
 */
#include "market/voucher.h"

#include <vector>

#include "engine/clock.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "market/reward.h"
#include "persistence/deal.h"

static constexpr size_t longestCode = 32, mostRewardsNamed = 4;

// The cut comes last, so the limit of 32 UTF-16 units holds for the trimmed, upper-case text.
std::string NormalizeVoucherCode(std::string_view typed) {
  return std::string(CutToUtf16Length(ToUpper(Trim(typed)), longestCode));
}

// Both ends are inclusive, and an end below 1 means no expiry: with begin 100 and end 200, second
// 200 is still valid and 201 is not.
static bool IsValid(const DatabaseRow& voucher) {
  const auto begin = voucher.Get<int64_t>("starts_at_unix");
  const auto end = voucher.Get<int64_t>("expires_at_unix");
  const int64_t now = UtcSeconds();
  return voucher.Get<int>("enabled") != 0 && now >= begin && (end < 1 || now <= end);
}

// "500 ammo_explosive, 5,000 gold, more"
static std::string Describe(const std::vector<DatabaseRow>& rewards) {
  std::string text;
  for (size_t i = 0; i < std::min(rewards.size(), mostRewardsNamed); ++i) {
    const auto key = rewards[i].Get<std::string>("reward_key");
    text += Concat(i > 0 ? ", " : "", FormatGrouped(rewards[i].Get<int>("reward_quantity")), ' ',
                   IsBlank(key) ? rewards[i].Get<std::string>("reward_type") : key);
  }
  // Of five rewards four are named, then ", more" follows.
  return rewards.size() > mostRewardsNamed ? text + ", more" : text;
}

VoucherClaim TryClaimVoucher(Deal& deal, int playerId, const std::string& code) {
  const DatabaseParameters claim{{"code", code}, {"player", playerId}, {"now", UtcSeconds()}};
  // Others who want the same voucher wait here.
  const auto voucher = deal.db.SelectRow(
      "SELECT title, starts_at_unix, expires_at_unix, max_claims, enabled FROM voucher_codes "
      "WHERE code=@code FOR UPDATE",
      claim);
  if (!voucher || !IsValid(*voucher))
    throw Refusal("The voucher code you entered does not exist or has expired.");
  // Read under the row's lock, so two simultaneous claims of one player can't both find nothing.
  if (deal.db.SelectRow("SELECT 1 FROM voucher_claims WHERE code=@code AND player_id=@player",
                        claim))
    throw Refusal("You have already claimed this voucher. You cannot claim it again.");
  const int mostClaims = voucher->Get<int>("max_claims");
  // The lock also keeps this count true until the insert below. Zero or less means no limit; with
  // 3, a count of 2 lets the third claim pass and a count of 3 refuses the fourth.
  if (mostClaims > 0 &&
      deal.db.SelectValue<int>("SELECT COUNT(*) FROM voucher_claims WHERE code=@code", claim) >=
          mostClaims)
    throw Refusal("Voucher code claim limit reached.");
  const auto rewards = deal.db.Select(
      "SELECT reward_type, reward_key, reward_quantity FROM voucher_rewards WHERE code=@code AND "
      "reward_quantity > 0",
      claim);
  if (rewards.empty()) throw Refusal("Voucher code has no rewards.");
  deal.db.Execute(
      "INSERT INTO voucher_claims (code, player_id, claimed_at_unix) VALUES (@code, @player, @now)",
      claim);

  bool isGranted = false;
  for (const auto& reward : rewards) {
    const auto goods = RewardGoods(ToLower(Trim(reward.Get<std::string>("reward_type"))),
                                   std::string(Trim(reward.Get<std::string>("reward_key"))),
                                   reward.Get<int>("reward_quantity"));
    // A reward that yields no goods is skipped, and the others are still given.
    if (!goods) continue;
    deal.Give(playerId, *goods);
    isGranted = true;
  }
  // Returned and not thrown, because the claim inserted above is meant to stand.
  if (!isGranted) return {false, "Voucher reward could not be applied."};
  const auto title = voucher->Get<std::string>("title");
  return {true, Concat("Bought ", IsBlank(title) ? "Voucher" : AsWritten(title),
                       " rewards: ", Describe(rewards))};
}
