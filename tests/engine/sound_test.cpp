/*
 * Checks the limiter on plain sample blocks, and the sound sources by playing a generated file in
 * real time. SoundTest writes one good WAV file and one broken one into a temporary assets folder,
 * then opens a world that isn't headless. The tests start, pause and stop sources there and watch
 * IsPlaying, so they depend on the clock as well as on the calls.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <thread>

#include "engine/resources.h"
#include "engine/sound/limiter.h"
#include "engine/sound/sound_source.h"
#include "engine/world.h"

namespace {

TEST(LimiterTest, TurnsLoudMixesDownWithoutJumps) {
  Limiter limiter;
  std::vector<float> heard;
  // A wave that crosses 0 wherever a block begins.
  auto wave = [](int i, float loudness) {
    // The factor is 2 pi / 128, so 128 samples make one full wave.
    return loudness * std::sin(float(i % 128) * 0.0490874f);
  };
  // A single shot, twenty at once, time to recover, and a single shot again.
  const float loudness[] = {0.6f, 12, 0.1f, 0.6f};
  constexpr int length = 60 * Limiter::kBlock;
  // Each loudness lasts 60 blocks, and i / length picks it. The blocks are interleaved stereo with
  // the same wave on both sides, so keeping the left one is enough.
  for (int i = 0; i < 4 * length; i += Limiter::kBlock) {
    float block[Limiter::kBlock * 2];
    for (int k = 0; k < Limiter::kBlock; ++k)
      block[2 * k] = block[2 * k + 1] = wave(k, loudness[i / length]);
    limiter.Process(block);
    for (int k = 0; k < Limiter::kBlock; ++k) heard.push_back(block[2 * k]);
  }
  float peak = 0, jump = 0;
  for (size_t i = 1; i < heard.size(); ++i) {
    peak = std::max(peak, std::abs(heard[i]));
    jump = std::max(jump, std::abs(heard[i] - heard[i - 1]));
  }
  // The loud part must come close to the ceiling of 0.95 without passing it; a limiter that turned
  // everything far down would fail the first check.
  EXPECT_GT(peak, 0.9f);
  EXPECT_LE(peak, 0.9501f);
  // At a height of 0.95 the wave climbs at most 0.95 * 0.049 = 0.047 a sample. The rest up to 0.06
  // is room for gradual changes of gain, while a sudden one at the edge of a block would exceed
  // it.
  EXPECT_LT(jump, 0.06f);  // the wave's own steepness
  // One place in the middle of the first shot and one near the end of the last. Both must come out
  // unchanged: 0.6 needs no limiting, and the gain must be back at 1 after the loud part.
  for (int i : {length / 2 + 20, 4 * length - 100})
    EXPECT_NEAR(heard[size_t(i)], wave(i, 0.6f), 0.001f) << i;
}

// A folder of assets with one short sound.
class SoundTest : public testing::Test {
 protected:
  SoundTest() {
    std::filesystem::create_directories(folder / "resources");
    std::ofstream file(folder / "resources/blip.wav", std::ios::binary);
    // A tenth of a second in mono with 2 bytes a sample: 32000 / 10 * 2 = 6400 bytes.
    const uint32_t rate = 32000, size = rate / 10 * 2;
    // Writes the lowest bytes of the value first, as WAV wants them, which holds on little-endian
    // machines.
    auto number = [&](uint32_t value, int bytes) {
      file.write(reinterpret_cast<const char*>(&value), bytes);
    };
    file << "RIFF";
    number(36 + size, 4);
    file << "WAVEfmt ";
    // The format chunk: its length of 16, PCM, one channel, samples a second, bytes a second,
    // bytes a frame and bits a sample.
    for (auto [value, bytes] :
         {std::pair{16u, 4}, {1u, 2}, {1u, 2}, {rate, 4}, {rate * 2, 4}, {2u, 2}, {16u, 2}})
      number(value, bytes);
    file << "data";
    number(size, 4);
    file << std::string(size, '\x11');
    file.close();
    std::ofstream(folder / "resources/broken.wav") << "RIFF";
    SetAssetsFolder(folder);
  }
  ~SoundTest() override {
    SetAssetsFolder(usual);
    std::filesystem::remove_all(folder);
  }
  SoundSource& Source(World& world, const char* sound, int priority = 128) {
    auto& source = world.Create("source").Add<SoundSource>();
    source.sound = sound;
    source.priority = priority;
    return source;
  }
  // Sound runs in real time.
  static bool EndsWithin(const SoundSource& source, int milliseconds) {
    for (; milliseconds > 0 && source.IsPlaying(); milliseconds -= 10)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return !source.IsPlaying();
  }

  // Initialised before the constructor's body runs, so it holds the folder that was set before
  // this test changed it.
  const std::string usual = AssetsFolder();
  const std::filesystem::path folder =
      std::filesystem::path(testing::TempDir()) / ("sound_test" + std::to_string(getpid()));
  World world{WorldSetup{.headless = false}};
  WorldScope scope{world};
};

TEST_F(SoundTest, PlaysUntilItEndsOrIsTold) {
  SoundSource &once = Source(world, "blip"), &loop = Source(world, "blip");
  loop.loop = true;
  EXPECT_FALSE(once.IsPlaying());
  once.Play();
  loop.Play();
  EXPECT_TRUE(once.IsPlaying());
  EXPECT_TRUE(EndsWithin(once, 5000));
  // 300 ms are three lengths of the sound, enough to tell a loop from a single run.
  EXPECT_FALSE(EndsWithin(loop, 300));

  loop.Pause();
  EXPECT_FALSE(loop.IsPlaying());
  loop.Play();
  EXPECT_TRUE(loop.IsPlaying());
  loop.Stop();
  EXPECT_FALSE(loop.IsPlaying());
  loop.Play();
  loop.GetObject().SetActive(false);
  EXPECT_FALSE(loop.IsPlaying());

  for (const char* unheard : {"no such sound", "broken"}) {
    SoundSource& source = Source(world, unheard);
    // Even a loop must end if its sound is missing or unreadable, or the source would claim to
    // play for good.
    source.loop = true;
    source.Play();
    EXPECT_TRUE(EndsWithin(source, 5000)) << unheard;
  }
  World headless;
  SoundSource& deaf = Source(headless, "blip");
  deaf.Play();
  EXPECT_FALSE(deaf.IsPlaying());
}

// A lower number is more important: sea 0, shots 32, hammer 64. Forty overlapping shots use up the
// room for sounds, so the hammer is dropped although it started first, while the sea stays. The
// blips last a tenth of a second, so the checks have to follow at once.
TEST_F(SoundTest, TheLeastImportantGivesWay) {
  SoundSource &sea = Source(world, "blip", 0), &hammer = Source(world, "blip", 64),
              &shots = Source(world, "blip", 32);
  sea.loop = hammer.loop = true;
  hammer.Play();
  sea.Play();
  for (int i = 0; i < 40; ++i) shots.PlayOnce("blip", 0.1f);
  EXPECT_TRUE(sea.IsPlaying());
  EXPECT_FALSE(hammer.IsPlaying());
  hammer.Play();  // all are more important
  EXPECT_FALSE(hammer.IsPlaying());
}

}  // namespace
