#pragma once
#include <memory>

#include "engine/component.h"

class Texture;

// Shows with the mouse pointer what a click would do: a hand over what can be pressed, a beam over
// what can be typed into, a sight over what one can aim at or collect at sea.
class UIInputCursorManager : public Component {
 public:
  enum class Shape { Arrow, Beam, Hand, Sight };
  Shape Shown() const { return shown; }

  void OnStart() override;
  void OnLateUpdate() override;

 private:
  Shape Wanted() const;

  Shape shown = Shape::Arrow;
  std::shared_ptr<Texture> beam, hand, sight;
};
