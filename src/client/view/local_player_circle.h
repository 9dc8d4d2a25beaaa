#pragma once
#include "engine/draw/sprite.h"
#include "net/net_component.h"

// Marks the player's own ship with a ring of pale green light and a dot under it.
class LocalPlayerCircle : public NetComponent {
 public:
  void Fields(FieldVisitor& field) override;
  void OnLocalPlayerStart() override;

 private:
  void Draw(const char* name, int order, const Color& color, float size);

  Sprite circleSprite;
};
