#pragma once
#include <vector>

#include "engine/component.h"

class RectTransform;

// Stands the buttons of the menu bar side by side, from the left or the right as they are anchored
// and in the order of their x. When they don't fit, all become smaller. Hidden ones, and those that
// the player has taken out of the row, leave no gap.
class MenuBar : public Component {
 public:
  static float Height();  // pixels; by touch it grows with the interface

  void OnStart() override;
  void OnLateUpdate() override;

 private:
  struct Row {
    std::vector<Ref<RectTransform>> elements;  // the first one next to its side of the screen
    float Width() const;
    void Arrange(float side, float scale) const;
  };
  Row left, right;
  Ref<RectTransform> strip;  // behind them
};
