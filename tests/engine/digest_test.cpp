/*
 * Compares hashes, Guids and Base64 with known values, and checks the random source for its
 * ranges, its repeatability and the smoothness of its noise. The hashes must stay the same to the
 * last bit, while the random tests mostly set limits that the results have to keep.
 */
#include "engine/digest.h"

#include <gtest/gtest.h>

#include "engine/random.h"

static std::span<const uint8_t> Bytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

TEST(Digest, KnownValues) {
  EXPECT_EQ(ToHex(Sha256("abc")),
            "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  Guid map{Md5("map_1-1")};
  EXPECT_EQ(ToHex(map.bytes), "18b8556dfd7e8673a0a0f3eaeae7e1b8");
  // The text shows the first three groups with their bytes reversed, so 18b8556d is written
  // 6d55b818. The last eight bytes keep their order.
  EXPECT_EQ(map.ToText(), "6d55b818-7efd-7386-a0a0-f3eaeae7e1b8");
  EXPECT_TRUE(map);
  EXPECT_FALSE(Guid());
  // The reference implementation's own test value for version 19.
  EXPECT_EQ(ToHex(Argon2id("password", Bytes("somesalt"), {2, 65536, 1}, 32)),
            "09316115d5cf24ed5a15a31a3ba326e5cf32edc24702987c02b6566f61913cf7");
  // Five bytes of salt are too few, since Argon2 demands at least eight.
  EXPECT_THROW(Argon2id("password", Bytes("short"), {2, 1024, 1}, 32), std::runtime_error);
}

TEST(Digest, Base64) {
  // Lengths of 0 to 3 bytes cover each form of the ending: none, two signs of padding, one, and
  // none again.
  for (auto [plain, coded] : {std::pair("", ""), {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}}) {
    EXPECT_EQ(ToBase64(Bytes(plain)), coded);
    auto back = FromBase64(coded);
    ASSERT_TRUE(back) << coded;
    EXPECT_EQ(std::string(back->begin(), back->end()), plain);
  }
  // Decoding is strict: missing padding, anything after it, a line break and foreign characters
  // all make it fail.
  for (auto* broken : {"Zg", "Zg=", "Z", "Zg==x", "Zm9v\n", "Zm9?"})
    EXPECT_FALSE(FromBase64(broken)) << broken;
}

TEST(Random, NoiseIsSmoothAndUsesItsRange) {
  float least = 1, most = 0, steepest = 0;
  for (float y = -20; y < 20; y += 0.35f) {
    float before = SmoothNoise({-20, y});
    for (float x = -20; x < 20; x += 0.01f) {
      const float now = SmoothNoise({x, y});
      least = std::min(least, now);
      most = std::max(most, now);
      // Neighbours are 0.01 apart, so the limit of 0.03 below allows a slope of about 3 per unit.
      // Each row starts with a value of its own, as the jump between rows is no step of the noise.
      steepest = std::max(steepest, std::abs(now - before));
      before = now;
    }
  }
  EXPECT_GE(least, 0);
  EXPECT_LE(most, 1);
  EXPECT_GT(most - least, 0.7f);
  EXPECT_LT(steepest, 0.03f);
}

TEST(Random, StaysInItsRangesAndReachesBothEnds) {
  // Both have the same seed and must give the same numbers, which holds only while each draw from
  // one is matched by a draw from the other.
  Random random(7), same(7);
  bool low = false, high = false;
  for (int i = 0; i < 1000; ++i) {
    int value = random.Int(-2, 3);
    EXPECT_EQ(value, same.Int(-2, 3));
    // The upper end is excluded, so 2 is the highest value.
    ASSERT_TRUE(value >= -2 && value < 3);
    low |= value == -2;
    high |= value == 2;
    ASSERT_LE(random.InUnitCircle().Length(), 1.0001f);
    same.InUnitCircle();
  }
  EXPECT_TRUE(low && high);
  // An empty range gives its lower end.
  EXPECT_EQ(random.Int(5, 5), 5);
  EXPECT_EQ(random.IntIncluding(INT32_MAX, INT32_MAX), INT32_MAX);
  int wide = 0;  // the widest range must not overflow
  // About half of the numbers should be negative; the limits leave wide room for chance.
  for (int i = 0; i < 100; ++i) wide += random.IntIncluding(INT32_MIN, INT32_MAX) < 0;
  EXPECT_TRUE(wide > 20 && wide < 80);
}
