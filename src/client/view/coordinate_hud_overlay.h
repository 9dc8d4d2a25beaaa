#pragma once
#include "engine/component.h"

class Object;

// Labels the columns and rows of the sea at the edges of the view.
class CoordinateHUD_Overlay : public Component {
 public:
  Ref<Object> seaTopLeftAnchor;
  float cellSize = 1;

  void Fields(FieldVisitor& field) override;
};
