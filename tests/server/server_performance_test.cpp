/*
 * Steps a small world by hand, with frame lengths given in seconds, and checks which frames are
 * logged as spikes and what those lines say. SlowMarket records the same samples at each update,
 * so the expected figures can be worked out beforehand. The last test does without the fixture: it
 * records samples itself and reads the summary of a frame after the next step.
 */
#include "server/server_performance.h"

#include <gtest/gtest.h>

#include "engine/log.h"
#include "engine/server_spike_diagnostics.h"
#include "engine/world.h"

namespace {
struct SlowMarket : Component {
  void OnUpdate() override {
    ServerSpikeDiagnostics::RecordSampleMs("Ships.Sail", 2);
    ServerSpikeDiagnostics::RecordSampleMs("Market.CloseRound", 60, "bids=7");
    ServerSpikeDiagnostics::RecordSampleMs("Market.CloseRound", 60);
  }
};

struct ServerPerformanceTest : testing::Test {
  ServerPerformanceTest() {
    Object& server = world.Create("Server");
    server.Add<ServerPerformance>();
    server.Add<SlowMarket>();
  }
  void RunFrames(int count, double seconds) {
    while (count-- > 0) world.Step(seconds);
  }

  World world;
  WorldScope scope{world};
  LogCapture log;
};

TEST_F(ServerPerformanceTest, SlowFrameIsLoggedWithWhatMadeItSlow) {
  RunFrames(200, 0.15);  // while the server comes up
  EXPECT_EQ(log.Count("[SERVER SPIKE]"), 0);
  world.Step(0.0999);
  EXPECT_EQ(log.Count("[SERVER SPIKE]"), 0);
  world.Step(0.15);
  ASSERT_EQ(log.Count("[SERVER SPIKE]"), 1);
  // The samples add up to 2 + 60 + 60 = 122 ms, 81% of 150, which leaves 28 ms. Both market rounds
  // share one entry, x2, which keeps the detail that came with only one of them. Frame 202 is the
  // 200 frames of the start, the one of 99.9 ms and this one.
  EXPECT_TRUE(log.Contains(
      "[SERVER SPIKE] 150ms | frame#202 | diag accounted=122.00ms/81% unaccounted=28.00ms/19% "
      "culprit=[Market.CloseRound=120.00ms/80% x2 {bids=7}, Ships.Sail=2.00ms/1%] gc0=0 "
      "engineFrame=201 runtime["))
      << log.Lines().back().text;
}

TEST_F(ServerPerformanceTest, SpikeLinesAreLimitedToTenAMinute) {
  RunFrames(240, 0.5);  // 120 s; a new minute begins now
  const int before = log.Count("[SERVER SPIKE]");
  // Sixty slow frames in 30 s give ten lines. The 60 s after them reach into the next minute,
  // which allows ten more.
  RunFrames(60, 0.5);
  EXPECT_EQ(log.Count("[SERVER SPIKE]") - before, 10);
  RunFrames(120, 0.5);
  EXPECT_EQ(log.Count("[SERVER SPIKE]") - before, 20);
}

TEST_F(ServerPerformanceTest, TellsHowTheLastSecondWent) {
  // 59 frames make 0.98 s, which is short of a full second, so there is no figure yet. Two more
  // frames pass it.
  RunFrames(59, 1 / 60.0);
  EXPECT_EQ(ServerPerformance::SmoothedServerFps(), 0);
  RunFrames(2, 1 / 60.0);
  EXPECT_NEAR(ServerPerformance::SmoothedServerFps(), 60, 0.01);
  EXPECT_NEAR(ServerPerformance::SmoothedServerFrameMs(), 16.667, 0.01);
}

TEST(SpikeDiagnostics, FullFrameKeepsItsLargestSamples) {
  World world;
  WorldScope scope(world);
  world.Step(0.1);
  static constexpr const char* names[] = {"a", "b", "c", "d", "e", "f", "g", "h",
                                          "i", "j", "k", "l", "m", "n", "o", "p"};
  for (int i = 0; i < 16; ++i) ServerSpikeDiagnostics::RecordSampleMs(names[i], 10 + i);
  // The sixteen samples of 10 to 25 ms sum to 280. 50 takes the place of 10, which leaves 11 as
  // the smallest, so 10.5 finds no room: 280 - 10 + 50 = 320.
  ServerSpikeDiagnostics::RecordSampleMs("too small", 9);
  ServerSpikeDiagnostics::RecordSampleMs("large", 50);  // in the place of "a"
  ServerSpikeDiagnostics::RecordSampleMs("a", 10.5);    // smaller than all that are left
  world.Step(0.1);
  const std::string summary = ServerSpikeDiagnostics::BuildSpikeSummary();
  EXPECT_TRUE(summary.starts_with("diag accounted=320.00ms culprit=[large=50.00ms, p=25.00ms, "))
      << summary;
  world.Step(0.1);
  world.Step(0.1);
  EXPECT_EQ(ServerSpikeDiagnostics::BuildSpikeSummary(), "diag=none");
}
}  // namespace
