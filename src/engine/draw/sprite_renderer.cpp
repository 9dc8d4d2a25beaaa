#include "engine/draw/sprite_renderer.h"

#include "engine/fields.h"

static const Registered<SpriteRenderer> registered;

void SpriteRenderer::Fields(FieldVisitor& field) {
  field("sprite", sprite);
  field("order", order);
}
