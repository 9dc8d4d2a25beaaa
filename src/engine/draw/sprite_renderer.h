#pragma once
#include "engine/component.h"

// Draws a sprite where its object stands.
class SpriteRenderer : public Component {
 public:
  std::string sprite;  // a path among the resources
  int order = 0;       // higher ones are drawn over lower ones

  void Fields(FieldVisitor& field) override;
};
