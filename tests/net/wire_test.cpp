/*
 * Values go through Encode into a byte vector and back through Decode, which also expects nothing
 * to be left over. The tests fix the exact bytes of numbers, strings and a type with its own form,
 * then feed in short, oversized and randomly damaged input. Such input may still be readable, but
 * if it is refused, that has to happen with a WireError. Blocks and damaged records use Writer or
 * Reader directly, because they may be read in part.
 */
#include <gtest/gtest.h>

#include <limits>
#include <random>

#include "net/record.h"

namespace {
using Bytes = std::vector<uint8_t>;

template <class T>
Bytes Encode(const T& value) {
  Writer out;
  out.Write(value);
  return {out.Bytes().begin(), out.Bytes().end()};
}
// With fromClient the reading is stricter: an infinite float passes without it and throws with it.
// If Read throws, the check for leftover bytes is not reached.
template <class T>
T Decode(const Bytes& bytes, bool fromClient = false) {
  Reader in(bytes, fromClient);
  T value = in.Read<T>();
  EXPECT_EQ(in.BytesLeft(), 0u);
  return value;
}

enum class Rank : uint8_t { Sailor, Captain };

struct Cargo {
  std::string name;
  int64_t amount;
  bool operator==(const Cargo&) const = default;
};

struct Wind {  // a type with a form of its own
  int strength;
};
// Takes two bytes, low one first, so 513 = 0x0201 becomes 1, 2. Strengths outside 0 to 65535 would
// not survive the cast.
void WriteValue(Writer& out, const Wind& wind) { out.WriteFixed(uint16_t(wind.strength)); }
void ReadValue(Reader& in, Wind& wind) { wind.strength = in.ReadFixed<uint16_t>(); }

struct Everything {
  bool flag;
  Rank rank;
  int32_t number;
  uint64_t large;
  double exact;
  Vec2 position;
  Cell cell;
  std::optional<std::string> title, missing;
  std::optional<std::vector<int>> route, noRoute;
  std::vector<Cargo> cargo;
  Guid id;
};
}  // namespace

TEST(Wire, NumbersTakeTheBytesOfTheirSize) {
  struct Case {
    uint64_t value;
    Bytes bytes;
  };
  // Up to 240 the byte is the value. First bytes 241 to 248 take one more: {248, 255} is 240 + 256
  // * 7 + 255 = 2287. After 249 come two bytes counted from 2288, which reach 2288 + 65535 =
  // 67823. From 250 on the plain value follows, low byte first.
  for (auto& [value, bytes] : {
           Case{0, {0}},
           {240, {240}},
           {241, {241, 1}},
           {2287, {248, 255}},
           {2288, {249, 0, 0}},
           {67823, {249, 255, 255}},
           {67824, {250, 0xf0, 0x08, 0x01}},
           {0xffffff, {250, 255, 255, 255}},
           {0x1000000, {251, 0, 0, 0, 1}},
           {~0ull, {255, 255, 255, 255, 255, 255, 255, 255, 255}},
       }) {
    EXPECT_EQ(Encode(value), bytes) << value;
    EXPECT_EQ(Decode<uint64_t>(bytes), value);
  }
  for (int64_t value : {0l, -1l, 1l, -120l, 120l, -121l, std::numeric_limits<int64_t>::min(),
                        std::numeric_limits<int64_t>::max()})
    EXPECT_EQ(Decode<int64_t>(Encode(value)), value);
  for (int32_t value : {std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()})
    EXPECT_EQ(Decode<int32_t>(Encode(value)), value);
  // Signs are folded in so that small negative numbers stay short: -120 becomes 2 * 120 - 1 = 239,
  // while -121 becomes 241 and needs a second byte.
  EXPECT_EQ(Encode(-120), Bytes{239});
  EXPECT_THROW(Decode<int32_t>(Encode(int64_t(1) << 40)), WireError);
}

TEST(Wire, RecordsKeepMissingAndEmptyApart) {
  Everything sent{.flag = true,
                  .rank = Rank::Captain,
                  .number = -5,
                  .large = 1ull << 50,
                  .exact = 0.1,
                  .position = {1.5f, -2},
                  .cell = {3, -4, 0},
                  .title = "",
                  .route = std::vector<int>{},
                  .cargo = {{"Öl", 7}, {"", -1}},
                  .id = {{1, 2, 3}}};
  auto got = Decode<Everything>(Encode(sent), true);
  EXPECT_TRUE(got.flag && got.rank == Rank::Captain && got.number == -5 && got.large == 1ull << 50);
  EXPECT_TRUE(got.exact == 0.1 && got.position == sent.position && got.cell == sent.cell);
  EXPECT_TRUE(got.title && got.title->empty() && got.route && got.route->empty());
  EXPECT_FALSE(got.missing || got.noRoute);
  EXPECT_EQ(got.cargo, sent.cargo);
  EXPECT_EQ(got.id, sent.id);

  // The length is stored plus one, which leaves 0 for a missing string. Where a plain string is
  // read, missing turns into empty.
  EXPECT_EQ(Encode(std::optional<std::string>()), (Bytes{0, 0}));
  EXPECT_EQ(Decode<std::string>({0, 0}), "");
  EXPECT_EQ(Decode<std::vector<int>>({0}), std::vector<int>());
  EXPECT_EQ(Encode(Wind{513}), (Bytes{1, 2}));
  EXPECT_EQ(Decode<Wind>({1, 2}).strength, 513);
}

TEST(Wire, BlocksAreReadOrSkippedWhole) {
  for (size_t size : {0, 3, 300}) {
    Writer out;
    out.WriteBlock([&] { out.WriteBytes(Bytes(size, 9)); });
    out.Write(42);
    Reader in(out.Bytes());
    // Taking the block moves the outer reader past it at once, so the 42 is found although the
    // block's content is not read.
    Reader block = in.ReadBlock();
    EXPECT_EQ(block.BytesLeft(), size);
    EXPECT_EQ(in.Read<int>(), 42);
  }
}

TEST(Wire, RefusesWhatNobodyHonestWrites) {
  auto infinite = Encode(std::numeric_limits<float>::infinity());
  EXPECT_THROW(Decode<float>(infinite, true), WireError);
  EXPECT_TRUE(std::isinf(Decode<float>(infinite)));
  EXPECT_THROW(Decode<int>({}), WireError);
  // A stored 10 promises nine characters, but one follows.
  EXPECT_THROW(Decode<std::string>({10, 0, 'a'}), WireError);
  EXPECT_THROW(Decode<std::vector<Everything>>({251, 0, 0, 0, 1, 0}), WireError);
  EXPECT_THROW(Decode<Bytes>({255, 255, 255, 255, 255, 255, 255, 255, 255}), WireError);
  // The length plus one has to fit into 16 bits: 65534 characters store 65535 and take 2 + 65534
  // bytes, and one more would overflow.
  EXPECT_EQ(Encode(std::string(65534, 'x')).size(), 65536u);
  EXPECT_THROW(Encode(std::string(65535, 'x')), WireError);
}

TEST(Wire, SurvivesMutatedRecords) {
  auto good = Encode(Everything{.title = "title", .cargo = {{"rum", 3}, {"tea", 300}}});
  std::mt19937 random(1);
  int refused = 0;
  for (int round = 0; round < 20000; ++round) {
    Bytes bytes = good;
    // Overwrites one to four bytes, possibly the same one twice. The fixed seed repeats the same
    // damage in each run.
    for (int i = random() % 4; i >= 0; --i) bytes[random() % bytes.size()] = uint8_t(random());
    if (random() % 4 == 0) bytes.resize(random() % bytes.size());
    try {
      Reader(bytes, true).Read<Everything>();
    } catch (const WireError&) {
      ++refused;
    }
  }
  EXPECT_GT(refused, 1000);
}
