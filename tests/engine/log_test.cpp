/*
 * Checks that log captures nest, each taking the lines written while it is the innermost, and that
 * the clock can be shifted and its times formatted.
 */
#include "engine/log.h"

#include <gtest/gtest.h>

#include "engine/clock.h"

TEST(Log, CaptureTakesTheLinesOfItsTime) {
  LogCapture outer;
  {
    LogCapture inner;
    LogWarning("player ", 7, " left");
    EXPECT_EQ(inner.Lines().at(0).text, "player 7 left");
    EXPECT_EQ(inner.Lines().at(0).kind, LogKind::Warning);
  }
  PrintLine("[DB SAVE] 1");
  // The warning went to the inner capture alone, so only the line printed after its end is here.
  EXPECT_EQ(outer.Lines().size(), 1u);
  EXPECT_TRUE(outer.Contains("SAVE"));
}

TEST(Clock, ShiftAndFormats) {
  int64_t before = UtcSeconds();
  ShiftUtc(7200);
  int64_t shifted = UtcSeconds();
  // Shifts add up, so the opposite one restores the clock for the tests that follow.
  ShiftUtc(-7200);
  EXPECT_GE(shifted - before, 7200);
  // Leaves ten seconds for a slow run between the two readings.
  EXPECT_LE(shifted - before, 7210);
  EXPECT_EQ(FormatUtcTime(951782399, DateAndTime), "2000-02-28 23:59:59");
  // One second after the line above, on the leap day.
  EXPECT_EQ(FormatUtcTime(951782400, DayMonthYear), "29/02/2000");
}
