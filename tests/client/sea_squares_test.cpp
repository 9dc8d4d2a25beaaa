/*
 * Checks how a map is divided into named squares: how many there are, which one a place falls in
 * and how rows are lettered.
 */
#include "client/view/sea_squares.h"

#include <gtest/gtest.h>

static SeaSquares Squares(Vec2 size) { return {Bounds::Between({}, size), 1}; }

TEST(SeaSquares, NamePlacesByColumnFromTheLeftAndRowFromTheTop) {
  const SeaSquares squares(Bounds::Between({-20, -15}, {20, 15}), 1);
  const struct {
    // On a boundary the square to the right and above counts: {0, 0} is column 21 and row AO, the
    // 15th of 30. Places outside get the nearest square.
    Vec2 place;
    const char* name;
  } cases[] = {{{0, 0}, "21 AO"},      {{-20, 15}, "1 AA"},   {{19.9f, -14.9f}, "40 BD"},
               {{-19.5f, 10}, "1 AE"}, {{500, 500}, "40 AA"}, {{-500, -500}, "1 BD"}};
  for (const auto& [place, name] : cases) EXPECT_EQ(squares.NameOf(place), name);
}

TEST(SeaSquares, RoundTheirNumberWithHalvesToEven) {
  EXPECT_EQ(Squares({60.4f, 60.5f}).Columns(), 60);
  EXPECT_EQ(Squares({60.4f, 60.5f}).Rows(), 60);
  // 61.5 goes up to 62 as 60.5 went down to 60, and 0.2 still gives one row.
  EXPECT_EQ(Squares({61.5f, 0.2f}).Columns(), 62);
  EXPECT_EQ(Squares({61.5f, 0.2f}).Rows(), 1);
}

TEST(SeaSquares, RowsGoOnAfterZ) {
  EXPECT_EQ(SeaSquares::GetLetterCode(25), "AZ");
  EXPECT_EQ(SeaSquares::GetLetterCode(27), "BB");
}
