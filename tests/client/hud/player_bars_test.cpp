/*
 * Checks that the bars for hit points and experience follow the player's own ship. The ship is
 * changed on the server, Sea carries that to the client, and the texts and widths are read from a
 * small HUD built by hand. The second half swaps the bar's component while the HUD stays, as after
 * a new login.
 */
#include "client/hud/hit_point_bar.h"
#include "client/hud/player_currency_ui.h"
#include "combat/player_health.h"
#include "engine/fields.h"
#include "engine/ui/canvas.h"
#include "persistence/player_snapshot.h"
#include "quests/quest_manager.h"
#include "world/sea_test.h"

TEST(PlayerBars, ShowWhatTheOwnPlayerHas) {
  Sea sea;
  World& client = sea.Join({.headless = false});
  Object& ship = sea.ServerShip(client).GetObject();
  struct Parts {
    Text *hp, *exp;
    RectTransform *hpBar, *expBar;
    Object* hint;
  } hud;
  {
    WorldScope scope(client);
    Object& canvas = client.Create("HudCanvas");
    canvas.Add<Canvas>();
    const auto makeBar = [&](const char* name, const char* picture, float y) {
      Object& frame = client.Create(name, &canvas);
      frame.Add<RectTransform>().SetAnchoredPosition({0, y});
      frame.Get<RectTransform>()->SetSizeDelta({300, 30});
      Object& bar = client.Create(picture, &frame);
      bar.Add<RectTransform>().SetSizeDelta({280, 20});
      bar.Add<Image>();
      Object& label = client.Create("Text", &frame);
      label.Add<RectTransform>().SetSizeDelta({300, 30});
      label.Add<Text>();
      return std::pair(label.Get<Text>(), bar.Get<RectTransform>());
    };
    std::tie(hud.hp, hud.hpBar) = makeBar("Hp", "jeta", 0);
    std::tie(hud.exp, hud.expBar) = makeBar("Exp", "expimage", 50);
    hud.hint = &client.Create("pulsim", &client.Create("riparimi", &canvas));
    // Sets the component's text by the name of its field, as loading a template would. The cast
    // holds only while expText is a Ref<Text>.
    struct Texts : FieldVisitor {
      Text* exp;
      void Visit(const char* name, void* field, const FieldType&) override {
        if (std::string_view(name) == "expText") *static_cast<Ref<Text>*>(field) = exp;
      }
    } texts;
    texts.exp = hud.exp;
    canvas.Add<PlayerCurrencyUI>().Fields(texts);
  }
  ship.Get<Purse>()->Receive(0, 0, 14250);
  ship.Get<PlayerHealth>()->TakeDamage(9000);
  int hintFrames = 0;
  // Counts the frames in which the hint shows, to see that it doesn't stay for all 6 s.
  sea.StepFor(6, [&] { hintFrames += hud.hint->IsActive(); });
  EXPECT_EQ(hud.hp->GetText(), "6,000 / 15,000");
  // 9,000 of 15,000 hit points are gone, which leaves 0.4 of 280. Experience stands at half of
  // what is needed, so its bar is 140 wide.
  EXPECT_FLOAT_EQ(hud.hpBar->Size().x, 112);
  EXPECT_EQ(hud.exp->GetText(), "14,250 / 28,500");
  EXPECT_FLOAT_EQ(hud.expBar->Size().x, 140);
  EXPECT_NEAR(hintFrames, 60, 5);

  // The player logs in again with another ship.
  Object& own = sea.OwnShip(client).GetObject();
  // The HUD still has the bar at a width of 112 when the new component meets it. If that were
  // taken for the full width, the healed bar would end at 112 and not at 280.
  client.Destroy(own.Get<HitPointBar>());
  sea.Step();
  own.Add<HitPointBar>();

  // At this level there is nothing more to reach: the experience stays 14,250, but the bar is
  // full.
  ship.Get<QuestManager>()->playerLevel = 10;
  ship.Get<PlayerHealth>()->Heal(9000);
  sea.StepFor(1);
  EXPECT_EQ(hud.exp->GetText(), "14,250 (MAX)");
  EXPECT_FLOAT_EQ(hud.expBar->Size().x, 280);
  EXPECT_FLOAT_EQ(hud.hpBar->Size().x, 280);
  EXPECT_FALSE(hud.hint->IsActive());
}
