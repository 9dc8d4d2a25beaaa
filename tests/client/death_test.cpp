/*
 * Checks what a player sees after sinking: the wording of the message, its line breaks in nine
 * languages, the three seconds until the respawn button works, and a death that is reported while
 * the world still loads. The server's words are sent with Say, and what the button asks of the
 * server is read with Heard.
 */
#include "client/shell/localization_manager.h"
#include "client/shell/player_death_ui_manager.h"
#include "harbour.h"

namespace {

class DeathTest : public testing::Test, protected Harbour {
 protected:
  DeathTest() { EnterWorld(); }
  void Sink(const char* attacker, bool hasHp = false, int hp = 0) {
    Say(PlayerDeathMessage{attacker, hasHp, hp});
  }
};

TEST_F(DeathTest, TellsWhoSankTheShip) {
  // The same end for all messages. It closes the colour that the expected text opens.
  const std::string fate =
      "</color>\n\n<b><color=#E8B95A>You are in the Nimbus! Choose your fate:</color></b>";
  // Marks in a name are dropped, even an unfinished one, and a tab becomes a blank. The hp is held
  // between 0 and 100, so 140 reads 100 and -5 reads 0. Of 26 letters 21 remain, with dots behind.
  const struct {
    const char* attacker;
    bool hasHp;
    int hp;
    const char* text;
  } cases[] = {
      {"", false, 0, "Your ship has been destroyed."},
      {"<b>Black\tBart</b>", false, 0, "Black Bart destroyed your ship."},
      {"Bart", true, 140, "Bart destroyed your ship\nand survived with 100% HP."},
      {"Bart", true, -5, "Bart destroyed your ship\nand survived with 0% HP."},
      {"Bart<b", false, 0, "Bart destroyed your ship."},
      {"ABCDEFGHIJKLMNOPQRSTUVWXYZ", false, 0, "ABCDEFGHIJKLMNOPQRSTU... destroyed your ship."},
  };
  for (auto& [attacker, hasHp, hp, text] : cases) {
    Sink(attacker, hasHp, hp);
    EXPECT_EQ(TextOf("DeathMessage"), "<color=#FFFFFF>" + std::string(text) + fate);
  }
}

TEST_F(DeathTest, NoWordOfItStandsAlone) {
  for (const char* language : {"en", "it", "de", "fr", "tr", "br", "pt", "pl", "es"}) {
    LocalizationManager::EnsureExists().SetLanguage(language, false);
    // A short name, one with a blank and one that is cut shift the line breaks differently.
    for (const char* attacker : {"Bart", "Black Bartholomew", "ABCDEFGHIJKLMNOPQRSTUVWXYZ"}) {
      Sink(attacker, true, 79);
      EXPECT_EQ(LoneWordOf("DeathMessage"), "") << language;
      auto& text = *Element("DeathMessage").Get<Text>();
      EXPECT_LE(text.Layout().TextBounds().width, text.Get<RectTransform>()->Size().x) << language;
    }
  }
}

TEST_F(DeathTest, RespawnOpensAfterThreeSeconds) {
  EXPECT_FALSE(PlayerDeathUIManager::IsDead());
  Sink("Bart");
  EXPECT_TRUE(PlayerDeathUIManager::IsDead());
  StepFor(2);
  // The three seconds begin again here. The second click comes some 2.85 seconds after this
  // message but 4.85 after the first, so it would be heard if the count had gone on.
  Sink("Bart");  // counts anew
  Click("Respawn");
  StepFor(2.8);
  Click("Respawn");
  EXPECT_EQ(Heard(), "");
  StepFor(0.2);
  Click("Respawn");
  EXPECT_EQ(Heard(), "respawn");

  // A refusal leaves the panel open and shows its reason there. Acceptance closes it.
  Say(RespawnResponseMessage{false, "You are not dead!"});
  EXPECT_TRUE(IsShown("DeathPanel"));
  EXPECT_EQ(Element("DeathPanel").FindBelow("StatusText")->Get<Text>()->GetText(),
            "You are not dead!");
  Say(RespawnResponseMessage{true, "Respawn successful!"});
  EXPECT_FALSE(IsShown("DeathPanel"));
  EXPECT_FALSE(PlayerDeathUIManager::IsDead());
}

// Uses Harbour directly, since the fixture would already have entered the world.
TEST(DeathWhileLoading, IsToldWhenTheWorldOpens) {
  Harbour sea;
  sea.PressLogin();
  sea.AcceptLogin();
  // Arrives before the player's data is ready, so it must be kept until the world opens and then
  // still name the attacker.
  sea.Say(PlayerDeathMessage{"Bart"});
  EXPECT_FALSE(sea.IsShown("DeathPanel"));
  {
    WorldScope scope(sea.server);
    sea.client->Player()->Get<PlayerHealth>()->isDead = true;
  }
  sea.Say(PlayerDataReadyMessage{});
  sea.StepFor(3.5);
  EXPECT_TRUE(sea.IsShown("DeathPanel"));
  EXPECT_NE(sea.TextOf("DeathMessage").find("Bart"), std::string::npos);
}

}  // namespace
