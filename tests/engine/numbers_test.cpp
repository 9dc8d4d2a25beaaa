/*
 * Checks conversions, sums, parsing and formats at the places where they could overflow or round
 * wrongly. Numbers out of range end at the nearest limit of the target type, while text that isn't
 * wholly a number gives no result.
 */
#include "engine/numbers.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Numbers, RoundingAndLimits) {
  EXPECT_EQ(RoundHalfEven(0.5f), 0);
  EXPECT_EQ(RoundHalfEven(1.5f), 2);
  EXPECT_EQ(RoundHalfEven(-2.5), -2);
  float factor = 1.1f;
  EXPECT_EQ(std::ceil(5000 * factor), 5500);  // a double product would give 5501
  EXPECT_EQ(RoundHalfEven(3e9f), INT32_MAX);
  EXPECT_EQ(RoundHalfEven<int64_t>(3e9), 3'000'000'000);

  EXPECT_EQ(ToInteger<int>(2147483648.0f), INT32_MAX);
  EXPECT_EQ(ToInteger<int>(-INFINITY), INT32_MIN);
  EXPECT_EQ(ToInteger<int64_t>(9.3e18), INT64_MAX);
  // Beyond the signed range, but still within the unsigned one, so it must pass unchanged.
  EXPECT_EQ(ToInteger<uint64_t>(1.8e19), 18'000'000'000'000'000'000u);
  EXPECT_EQ(ToInteger<uint8_t>(-3.7f), 0);
  // The fraction is cut off rather than rounded, which keeps 255.9 in range.
  EXPECT_EQ(ToInteger<uint8_t>(255.9f), 255);
  EXPECT_EQ(ToInteger<int>(NAN), 0);

  EXPECT_EQ(AddSaturated(INT32_MAX - 1, 5), INT32_MAX);
  EXPECT_EQ(AddSaturated(100, -5'000'000'000), INT32_MIN);
  // 3 - 5 stops at 0 instead of wrapping round to a huge number.
  EXPECT_EQ(AddSaturated(3u, -5), 0u);
  // The two types differ in sign. The true sum, UINT64_MAX - 1, is too large for the type of the
  // first argument, which decides the limits.
  EXPECT_EQ(AddSaturated(int64_t(-1), UINT64_MAX), INT64_MAX);
}

TEST(Numbers, ParsingTakesWholeFiniteNumbersOnly) {
  EXPECT_EQ(ParseNumber<int>(" -42 "), -42);
  EXPECT_EQ(ParseNumber<int>("+7"), 7);
  EXPECT_EQ(ParseNumber<float>("2.5"), 2.5f);
  EXPECT_EQ(ParseNumber<double>("1e3"), 1000);
  for (auto* text : {"", " ", "+", "+-5", "4x", "2147483648", "1.0", "1,000"})
    EXPECT_FALSE(ParseNumber<int>(text)) << text;
  for (auto* text : {"nan", "inf", "-infinity", "1e999", "2,5", "0x10"})
    EXPECT_FALSE(ParseNumber<double>(text)) << text;
}

TEST(Numbers, Formats) {
  EXPECT_EQ(FormatGrouped(0), "0");
  EXPECT_EQ(FormatGrouped(-123), "-123");
  EXPECT_EQ(FormatGrouped(1234567), "1,234,567");
  EXPECT_EQ(FormatGrouped(INT64_MIN), "-9,223,372,036,854,775,808");
  // A half goes away from zero here, unlike in RoundHalfEven, which would choose the even 2.2.
  EXPECT_EQ(FormatFixed(2.25, 1), "2.3");
  // What rounds to zero loses its minus.
  EXPECT_EQ(FormatFixed(-0.04, 1), "0.0");
  EXPECT_EQ(FormatFixed(1e300, 0).size(), 301u);
  EXPECT_EQ(FormatAtMost(6, 4), "6");
  // Zeros are dropped only behind the decimal point.
  EXPECT_EQ(FormatAtMost(100, 0), "100");
  EXPECT_EQ(FormatAtMost(2.50004, 4), "2.5");
  EXPECT_EQ(FormatPadded(7, 2), "07");
  // The width counts the digits, not the sign.
  EXPECT_EQ(FormatPadded(-7, 3), "-007");
  EXPECT_EQ(FormatPadded(123, 2), "123");
}
