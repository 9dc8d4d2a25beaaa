#pragma once
#include "engine/component.h"

// Keeps a picture as large as it takes to cover its parent, whatever the window's shape.
class CoveringPicture : public Component {
 public:
  void OnLateUpdate() override;
};
