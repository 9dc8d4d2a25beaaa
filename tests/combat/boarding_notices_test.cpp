/*
 * Plays one boarding attempt after another in a single fight and compares what both captains read,
 * each attempt finding crews, places and damage as the earlier ones left them, so the order of the
 * calls matters.
 */
#include "client/hud/notices.h"
#include "combat/fight.h"
#include "combat/pirate_capture_system.h"
#include "combat/player_health.h"
#include "player/player_inventory.h"

// What both captains read. Without a database nobody has gold to steal.
TEST(BoardingNotices, TellWhatCameOfIt) {
  Fight sea;
  World& mary = sea.Join({0, 0}, {.headless = false});
  World& bob = sea.Join({1.6f, 0}, {.headless = false});
  sea.ServerShip(mary).SetPlayerInfo("Mary", 1);
  sea.ServerShip(bob).SetPlayerInfo("Bob", 2);
  sea.Part<PlayerHealth>(bob).TakeDamage(12000);

  const auto expect = [&](const char* maryReads, const char* bobReads) {
    sea.StepFor(2);
    // Drops what either captain has read so far, so that the comparison covers this attempt alone.
    TakeNotices(mary), TakeNotices(bob);
    sea.Order(mary, [&] { sea.Own<PirateCaptureSystem>(mary).CmdAttemptCapture(); });
    sea.Step();
    EXPECT_EQ(TakeNotices(mary), maryReads);
    EXPECT_EQ(TakeNotices(bob), bobReads);
  };
  auto& crew = sea.Part<PlayerInventory>(mary);
  expect("No pirates! Buy from Market.", "");
  crew.storagePiratesLevel2 = 20;
  expect("Take them aboard: Crew.No pirates! Buy from Market.", "");
  crew.equippedPirates = 4;
  expect("No valid target nearby!", "");
  // From 1.6 to 1.4 units away: the order that just found no target now reaches Bob.
  sea.Place(bob, {1.4f, 0});
  sea.Part<PlayerInventory>(bob).equippedPirates = 6;
  expect("Capture failed, you don't have enough pirates to capture Bob. You lost all 4 pirates.",
         "Mary tried to capture you but failed! You lost 4 pirates. Remaining: 2");
  // Four against the two Bob has left, so this time Mary wins.
  crew.equippedPirates = 4;
  expect("Captured Bob but no gold to steal.", "Mary captured your ship!");
  expect("This player is protected because they were captured before.", "");
  sea.Part<PlayerHealth>(mary).TakeDamage(20000);
  expect("You can't capture while dead!", "");
}
