/*
 * Sends equip and wear commands from a client and checks both the answer shown there and the elite
 * state on the server. The cases build on each other: the ship starts with 99 equipped and worn,
 * owns elite 1, and keeps what earlier rows changed.
 */
#include "player/elite_ui.h"

#include "player/player_elite.h"
#include "world/sea_test.h"

TEST(EliteUiTest, AnswersInAlbanian) {
  Sea sea;
  World& client = sea.Join();
  auto& elite = *sea.ServerShip(client).Get<PlayerElite>();
  elite.UnlockElite(1);
  const auto& own = *sea.OwnShip(client).Get<EliteUI>();
  const struct {
    const Command<int>& command;
    int level;
    const char* answer;
    int equipped, worn;
  } cases[] = {
      {own.CmdEquipElite, 98, "Kjo eshte vetem dizejn, nuk ka stats!", 99, 99},
      {own.CmdEquipElite, 2, "Nuk e ke blere kete elite!", 99, 99},
      {own.CmdWearElite, 98, "Nuk e ke blere kete dizejn!", 99, 99},
      {own.CmdEquipElite, 1, "Zgjedhe Elite 1 per stats!", 1, 99},
      {own.CmdWearElite, 1, "Veshe dizenjin Elite 1!", 1, 1},
      {own.CmdEquipElite, 11, "", 1, 1},
      {own.CmdWearElite, 99, "Veshe dizenjin New Player!", 1, 99},
      {own.CmdEquipElite, 0, "Elite u ndryshua.", 0, 99},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.level);
    {
      WorldScope scope(client);
      c.command(c.level);
    }
    // Gives the command time to reach the server and the answer time to come back.
    sea.StepFor(0.2);
    {
      WorldScope scope(client);
      EXPECT_EQ(own.StatusMessage(), c.answer);
    }
    EXPECT_EQ(elite.equippedElite, c.equipped);
    EXPECT_EQ(elite.wornElite, c.worn);
    // Lets the message run out, or the case that expects no answer would still see the one before
    // it.
    sea.StepFor(3);
  }
  EXPECT_EQ(own.StatusMessage(), "");
}
