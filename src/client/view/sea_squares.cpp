/*
 * Divides a sea into a grid of whole squares, at least one each way, and converts between places,
 * squares and names. Step clamps each index into the grid.
 */
#include "client/view/sea_squares.h"

#include <algorithm>
#include <cmath>

#include "engine/numbers.h"
#include "engine/text.h"

SeaSquares::SeaSquares(const Bounds& sea, float squareSize)
    : topLeft{sea.Min().x, sea.Max().y}, size(squareSize > 0 ? squareSize : 1) {
  columns = std::max(RoundHalfEven(2 * sea.halfSize.x / size), 1);
  rows = std::max(RoundHalfEven(2 * sea.halfSize.y / size), 1);
}

static int Step(float distance, float size, int count) {
  return std::clamp(ToInteger<int>(std::floor(distance / size)), 0, count - 1);
}

int SeaSquares::ColumnAt(float x) const { return Step(x - topLeft.x, size, columns); }

// Counted from below, so that a place on a line belongs to the upper row.
int SeaSquares::RowAt(float y) const {
  const float bottom = topLeft.y - size * float(rows);
  // With 10 rows of size 10 below a top of 100, y = 90 is step 9 from below and so row 0; counted
  // from the top it would be row 1.
  return rows - 1 - Step(y - bottom, size, rows);
}

Vec2 SeaSquares::Center(int column, int row) const {
  return topLeft + Vec2{float(column) + 0.5f, -float(row) - 0.5f} * size;
}

std::string SeaSquares::NameOf(Vec2 place) const {
  return Concat(ColumnAt(place.x) + 1, ' ', GetLetterCode(RowAt(place.y)));
}

std::string SeaSquares::GetLetterCode(int row) {
  row = std::max(row, 0);
  // Row 40 is 1 * 26 + 14, hence BO. The letters last up to row 675, ZZ.
  return {char('A' + row / 26), char('A' + row % 26)};
}
