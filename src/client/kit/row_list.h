#pragma once
#include <vector>

#include "client/kit/element.h"

// The rows of a list in the scene, for Rows. All have one name there: a hidden one is the pattern
// for as many as are needed; without it, those that stand there are all there are. A part
// "EmptyState" of the list is seen while it has none.
class RowList : public Component {
 public:
  static RowList* Begin(const Element& list, const char* rowName);  // with all rows hidden

  Object* Spare();  // a hidden row, or none if the list is full
  void Put(Object& row, size_t index);

  // Around a change: the row under the pointer stays there, else the first one in view.
  void Hold();
  void Release(bool isEmpty);

 private:
  Ref<Object> pattern, held;
  std::vector<Object*> rows;
  size_t firstIndex = 0;
  float heldAt = 0;
};
