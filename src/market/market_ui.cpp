/*
 * Does the market's work at both ends. When the server starts, it can store the table of cannons
 * in the database, once per world. For the local player it makes sure that there is a shop window,
 * works out discounted prices and turns the answers to purchases into notices, handing each answer
 * on through the answered callback.
 */
#include "market/market_ui.h"

#include <algorithm>

#include "client/hud/reward_notification_ui.h"
#include "combat/player_health.h"
#include "engine/fields.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/world.h"
#include "market/shop_window.h"
#include "persistence/database_manager.h"
#include "persistence/table_rows.h"
#include "player/player_elite.h"
#include "player/player_inventory.h"

static const Registered<MarketUI> registered;

static PerWorld<bool> cannonDefsSeededThisRun;

void MarketUI::Fields(FieldVisitor& field) {
  field("seedCannonDefsOnServerStart", seedCannonDefsOnServerStart);
}

static void SaveCannonDefs(DatabaseConnection& db) {
  std::vector<DatabaseParameters> rows;
  for (const auto& def : ItemCatalogue::marketItems)
    rows.push_back({{"item_id", def.itemId},
                    {"display_name", def.displayName},
                    {"gold_cost", def.goldCost},
                    {"pearls_cost", def.pearlsCost},
                    {"damage", def.damage},
                    {"attack_range", def.range},
                    {"crit_chance", def.critChance},
                    {"reload_time", def.reloadTime},
                    {"hit_probability", def.hitProbability}});
  Upsert(db, "cannon_defs", rows);
}

void MarketUI::OnServerStart() {
  if (!seedCannonDefsOnServerStart || *cannonDefsSeededThisRun) return;
  auto* database = GetWorld().FindFirst<DatabaseManager>();
  if (!database) return;
  *cannonDefsSeededThisRun = true;
  // The flag is already set while the save is under way, so another start meanwhile doesn't ask
  // again. A failed save clears it, and the next start tries once more.
  database->Ask("SaveCannonDefs: ", SaveCannonDefs,
                [](bool isSaved) { *cannonDefsSeededThisRun = isSaved; });
}

void MarketUI::OnLocalPlayerStart() {
  World& world = GetWorld();
  if (world.headless) return;
  // A scene without a shop gets one all the same, but without auctions and their elite ship.
  if (!world.FindFirst<ShopWindow>(true)) world.Instantiate(*world.Template("screens/small_shop"));
}

// Each island bonus takes off 3%, for three islands at most; premium then takes 10% off the
// rounded result. With 5 islands, 1000 becomes 910, and with premium 819.
int64_t MarketUI::ApplyAllDiscountsLong(int64_t baseCost, int islandBonusCount) const {
  if (baseCost <= 0) return baseCost;
  const double percent = std::clamp(islandBonusCount, 0, 3) * 3;
  const int64_t cost = RoundHalfEven<int64_t>(double(baseCost) * (1 - percent / 100));
  return Get<PlayerInventory>()->IsPremium() ? RoundHalfEven<int64_t>(double(cost) * 0.9) : cost;
}

// For 250 gold and 50 pearls this gives "250 gold + 50 pearls". If neither is above 0, it gives
// "free".
std::string MarketUI::FormatPurchaseCostPlain(int64_t gold, int64_t pearls) {
  std::string text;
  if (gold > 0) text = Concat(FormatGrouped(gold), " gold");
  if (pearls > 0) text += Concat(gold > 0 ? " + " : "", FormatGrouped(pearls), " pearls");
  return text.empty() ? "free" : text;
}

void MarketUI::ShowBuyResult(std::string message) {
  // The wording decides: an answer that starts with "Bought" counts as a purchase, and one with
  // "Bought and selected " also brings advice on the ship. Whoever rewords those answers must
  // change these tests too.
  const bool isBought = message.starts_with("Bought");
  if (isBought) RewardNotificationUI::ShowGlitterReward(message);
  if (message.starts_with("Bought and selected ")) After(0.5, [this] { AdviseOnNewShip(); });
  answered(message, isBought);
}

// Once the ship has changed: that arrives a moment after the answer.
void MarketUI::AdviseOnNewShip() const {
  const auto& health = *Get<PlayerHealth>();
  const auto& fleet = *Get<PlayerElite>();
  if (health.hp < health.maxHp / 2) RewardNotificationUI::ShowLine("Repair her.");
  // The player may still show another ship's look, which would hide the new one.
  if (fleet.GetVisualEliteLevel() != fleet.equippedElite)
    RewardNotificationUI::ShowLine("Choose her looks in the depot.");
}

void MarketUI::ShowVoucherNotification(const std::string& message, bool isError) {
  if (isError)
    RewardNotificationUI::ShowLine(message, {1, 0.25f, 0.2f});
  else
    RewardNotificationUI::ShowGlitterReward(message);
}

void MarketUI::ShowPrize(std::string message) { RewardNotificationUI::ShowGlitterReward(message); }
void MarketUI::ShowWinner(std::string message) { RewardNotificationUI::ShowLine(message); }
