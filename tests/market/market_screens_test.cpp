/*
 * Walks one client through the shop, its auction and voucher pages, the quest dialog and the quest
 * log, and repeats the walk in nine languages. After a page has opened and the world has stepped,
 * ExpectWhole measures the active texts and controls in it. The server ship gets its quests and
 * premium time once, before the loop, while the auctions are made up here and told to the client
 * directly. A pass has to close what it opened, because the next one starts with the same clicks.
 */
#include "client/harbour.h"
#include "client/menus/quest_tracker_ui.h"
#include "client/shell/localization_manager.h"
#include "engine/clock.h"
#include "engine/draw/stage.h"
#include "engine/ui/scroll_view.h"
#include "market/bid_market_auction_def.h"
#include "market/market_ui.h"
#include "player/player_inventory.h"
#include "quests/quest_manager.h"
#include "quests/quest_npc_ui.h"
#include "world/ship_identity.h"

namespace {

constexpr float lowestControl = 60;  // pixels that a finger finds

void ExpectWhole(Object& window) {
  const Vec2 screen = Stage::Get().ScreenSize();
  for (Text* text : window.GetAllBelow<Text>()) {
    if (!text->GetObject().IsActive()) continue;
    SCOPED_TRACE(text->GetText());
    const TextLayout& layout = text->Layout();
    // An ellipsis in the laid out glyphs that the text itself lacks means that the layout cut the
    // text short. A translation may contain one of its own, hence the comparison instead of a ban.
    const bool isShortened =
        std::ranges::any_of(layout.Glyphs(), [](auto& glyph) { return glyph.character == U'…'; });
    EXPECT_EQ(isShortened, text->GetText().find("…") != std::string::npos);
    EXPECT_LE(layout.TextBounds().width, layout.Box().x + 1);
    EXPECT_LE(layout.TextBounds().height, layout.Box().y + 2);
    // What lies in a scroll view may be scrolled off the screen, so just its fit in its own box
    // counts.
    if (text->GetObject().GetAbove<ScrollView>()) continue;
    const Rect place = text->Get<RectTransform>()->ScreenBounds();
    EXPECT_TRUE(place.x > -1 && place.y > -1);
    EXPECT_TRUE(place.Max().x < screen.x + 1 && place.Max().y < screen.y + 1);
  }
  for (Selectable* control : window.GetAllBelow<Selectable>()) {
    if (!control->GetObject().IsActive()) continue;
    EXPECT_GT(control->Get<RectTransform>()->ScreenBounds().height, lowestControl - 0.1f)
        << control->GetObject().name;
  }
}

}  // namespace

// The shop with its auctions and vouchers, every captain's every quest, and the log.
TEST(MarketScreens, AreWholeInEveryLanguage) {
  Harbour harbour;
  harbour.EnterWorld();
  {
    WorldScope scope(harbour.server);
    Object& ship = harbour.client->Player()->GetObject();
    ship.Get<ShipIdentity>()->SetPlayerInfo("Anne", 7);
    ship.Get<PlayerInventory>()->ServerGrantPremiumSeconds(3 * 86400);
    auto& quests = *ship.Get<QuestManager>();
    for (int i = 0; i < quests.QuestCount(); ++i) quests.progress.Set(size_t(i), {.state = 1});
  }
  harbour.StepFor(0.5);
  // 3725 seconds are 1 hour, 2 minutes and 5 seconds, so the countdown has hours to show.
  BidMarketSnapshot auctions{.roundEndUnix = UtcSeconds() + 3725};
  for (const auto& def : BidMarketAuctionDef::All()) {
    auctions.itemIds.push_back(def.itemId);
    auctions.displayNames.push_back(def.displayName);
    auctions.rewardQty.push_back(def.rewardQuantity);
    auctions.highestBids.push_back(7);
  }
  auctions.highestNames.assign(auctions.itemIds.size(), "Gunner of the Sea");
  const auto press = [&](const char* button) {
    harbour.Element(button).Get<Button>()->Click();
    harbour.StepFor(0.05);
  };

  for (const char* language : {"en", "de", "fr", "es", "it", "pl", "pt", "br", "tr"}) {
    SCOPED_TRACE(language);
    LocalizationManager::EnsureExists().SetLanguage(language, false);
    Object& shop = harbour.Element("ShopRoot");
    press("Marketi");
    ExpectWhole(shop);
    press("BidMarketBtn");
    LocalPlayer()->Get<MarketUI>()->auctionsTold(auctions);
    harbour.Step();
    ExpectWhole(shop);
    press("VoucherBtn");
    ExpectWhole(shop);
    // The button that opens the shop also closes it. Without this second press the next language
    // would begin by closing the shop.
    press("Marketi");

    auto& quests = *LocalPlayer()->Get<QuestManager>();
    auto& dialog = *QuestNpcUI::CreateInstance();
    for (int i = 0; i < quests.QuestCount(); ++i) {
      dialog.ShowQuest(quests, i, "");
      harbour.Step();
      ExpectWhole(harbour.Element("QuestPanel"));
    }
    dialog.HideQuest();
    auto& log = *harbour.player.FindFirst<QuestTrackerUI>();
    log.TogglePanel();
    harbour.StepFor(0.2);
    ExpectWhole(harbour.Element("QuestTrackerPanel"));
    log.TogglePanel();
  }
}
