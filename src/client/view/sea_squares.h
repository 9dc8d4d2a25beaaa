#pragma once
#include <string>

#include "engine/vector.h"

// The squares by which players name places on a sea map, such as "21 AO". Columns are numbered from
// the left edge, rows have letters from the top. A place beyond the sea counts to the nearest one.
class SeaSquares {
 public:
  SeaSquares() = default;
  SeaSquares(const Bounds& sea, float squareSize);

  int Columns() const { return columns; }
  int Rows() const { return rows; }
  int ColumnAt(float x) const;
  int RowAt(float y) const;
  Vec2 Center(int column, int row) const;

  std::string NameOf(Vec2 place) const;
  static std::string GetLetterCode(int row);  // AA, AB, ... AZ, BA

 private:
  Vec2 topLeft;
  float size = 1;
  int columns = 1, rows = 1;
};
