/*
 * Renames players through the command of their own ship and checks that the account, the ship on
 * the server and the name seen by others agree. The later tests disturb this with lost commits, a
 * cut database line and logins that overlap the change. Accounts() reads the database directly,
 * past the line that a test may cut.
 */
#include "client/menus/ship_menu_ui.h"
#include "player/player_currency.h"
#include "server/login_test.h"
#include "server/server_login_system.h"

class RenameTest : public GameServerTest {
 protected:
  void Rename(TestPlayer& player, const std::string& name) {
    WorldScope client(player.world);
    player.Ship()->Get<ShipMenuUI>()->CmdRequestUsernameChange(name);
  }
  void RenameAgain(TestPlayer& player, const std::string& name) {
    // A second rename is held up by the time stored here and by a shorter limit, which the 1.6
    // seconds outlast.
    DatabaseConnection(connectionString).Execute("UPDATE accounts SET username_changed_at=NULL");
    StepFor(1.6);
    Rename(player, name);
  }
  std::vector<std::string> Accounts() {
    std::vector<std::string> names;
    for (auto& row : DatabaseConnection(connectionString).Select("SELECT username FROM accounts"))
      names.push_back(row.Get<std::string>("username"));
    return names;
  }
  std::vector<std::string> Ships() {
    std::vector<std::string> names;
    for (auto* ship : server->FindAll<ShipRouteMove>()) names.push_back(ship->playerName);
    return names;
  }
};
using Names = std::vector<std::string>;

TEST_F(RenameTest, EverybodySeesTheNewNameAndTheNextLoginUsesIt) {
  TestPlayer &gull = LogIn("Gull"), &other = LogIn("Robin");
  Rename(gull, "Heron");
  WaitUntil([&] { return gull.Ship()->playerName == "Heron" && other.Ship("Heron"); });
  EXPECT_EQ(Accounts(), (Names{"Heron", "Robin"}));

  // Both names must be refused: the first differs from Heron just in case, the second contains a
  // space.
  RenameAgain(other, "HERON");
  RenameAgain(gull, "Gull two");
  StepFor(0.5);
  EXPECT_EQ(Accounts(), (Names{"Heron", "Robin"}));

  TestPlayer& again = Connect();
  SendLogin(again, "Gull");
  WaitUntil([&] { return again.WasTold("Wrong username or password!"); });
  StepFor(3);
  SendLogin(again, "heron");
  WaitUntil([&] { return again.readyCount > 0; });
  EXPECT_TRUE(gull.WasTold("Account logged in from another location"));
  EXPECT_EQ(again.Ship()->playerName, "Heron");
  EXPECT_EQ(Ships(), (Names{"Robin", "Heron"}));
}

TEST_F(RenameTest, ShipAndAccountBearOneNameWhateverBecomesOfTheCommit) {
  TestPlayer& bird = LogIn("Gull");
  for (auto [loss, name] : {std::pair(DatabaseLine::Loss::Commit, "Heron"),
                            std::pair(DatabaseLine::Loss::AnswerToCommit, "Tern")}) {
    StepFor(16);  // what else there was to save is saved
    // If the commit is lost, the change must be made again; if just its answer is lost, the change
    // is already there. The server has to arrive at the same name either way. The UPDATE in
    // RenameAgain() uses its own connection and does not use up the loss.
    line->next = loss;
    RenameAgain(bird, name);
    WaitUntil([&] { return bird.Ship()->playerName == name; });
    EXPECT_EQ(line->next, DatabaseLine::Loss::Nothing);
    EXPECT_EQ(Accounts(), Names{name});
  }

  StepFor(1.6);
  line->isCut = true;
  RenameAgain(bird, "Stork");
  StepFor(0.2);
  // The ship outlives its player, so it is still there to take the new name when the line is back.
  PullThePlug(bird);
  line->isCut = false;
  WaitUntil([&] { return Ships() == Names{"Stork"}; });
  EXPECT_EQ(Accounts(), Names{"Stork"}) << "the answer counts also when the player has left";
}

// A login that was let in under the old name, and one under the new name.
TEST_F(RenameTest, AccountHasOneShipAndOnePurseHoweverManyLogIn) {
  TestPlayer* player = &LogIn("Bird0");
  const int playerId = ServerShip("Bird0")->playerId;
  const int gold = ServerShip("Bird0")->Get<PlayerCurrency>()->gold;
  auto& database = *server->FindFirst<DatabaseManager>();
  for (int i = 1; i <= 9; ++i) {  // ten wrong names would block the address
    const std::string before = Concat("Bird", i - 1), now = Concat("Bird", i);
    TestPlayer &second = Connect(), &third = Connect();
    RenameAgain(*player, now);
    // Sent while the rename is still under way, so this login may be let in under the old name.
    // The third waits until the new one is stored.
    SendLogin(second, before);
    WaitUntil([&] { return Accounts() == Names{now}; });
    SendLogin(third, now);
    database.AddPlayerRewardAsync(playerId, 1, 0, 0);
    WaitUntil([&] {
      EXPECT_LE(Ships().size(), 1);
      // Either login may come last and close the other's connection, so the third counts as
      // settled when it is ready or gone.
      return third.readyCount > 0 || !third.IsConnected();
    });
    StepFor(1);
    TestPlayer* last = third.IsConnected() ? &third : &second;
    ASSERT_TRUE(last->IsConnected());
    EXPECT_EQ(Ships(), Names{now});
    // One reward a round makes gold + i after round i; a purse loaded too early or paid twice
    // would differ.
    EXPECT_EQ(ServerShip(now)->Get<PlayerCurrency>()->gold, gold + i);
    // The list keeps its other elements in place, so last stays valid for the next round.
    players.remove_if([&](TestPlayer& other) { return &other != last; });
    player = last;
  }
}
