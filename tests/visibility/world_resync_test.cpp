/*
 * Joins one client to a sea full of objects and has it ask for the world again and again. The
 * server, its interest management and the objects are set up first; then the client becomes the
 * current world and counts the messages that open and close an answer.
 */
#include "visibility/world_resync.h"

#include "net/record.h"
#include "protocol/login_messages.h"
#include "protocol/presence_messages.h"
#include "visibility/match_distance_interest_management.h"
#include "world/sea_test.h"

TEST(WorldResync, AnswersAClientBeforeItsNextRequest) {
  Sea sea;
  auto& byDistance = sea.server.Create("Interest").Add<MatchDistanceInterestManagement>();
  NetServer::Current().SetInterest(&byDistance);
  sea.server.Create("WorldResync").Add<WorldResync>();
  World& player = sea.Join();
  // Gives the server so much to send that an answer is spread over several frames and further
  // requests arrive while it is under way.
  for (int i = 0; i < 240; ++i)
    NetServer::Current().Spawn(sea.server.Instantiate(*sea.server.Template("GlitterPrefab")));
  sea.StepFor(1);

  int begun = 0, answered = 0;
  WorldScope scope(player);
  NetClient& net = NetClient::Current();
  net.Handle<LoadingProgressMessage>([&](auto& told) { begun += told.progress == 0.45f; });
  net.Handle<PlayerDataReadyMessage>([&](auto&) { ++answered; });
  for (int second = 0; second < 8; ++second) {  // each is one frame, and the answer takes ten
    net.Send(ResyncRequestMessage{});
    sea.Step(1);
  }
  // The requests that came in meanwhile neither started the answer afresh nor added a second one.
  // Once it is finished, a new request is served again.
  EXPECT_EQ(begun, 1);
  EXPECT_EQ(answered, 1);
  sea.StepFor(1);
  net.Send(ResyncRequestMessage{});
  sea.StepFor(1);
  EXPECT_EQ(answered, 2);
}
