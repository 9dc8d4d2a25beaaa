/*
 * Adds two tinted copies of one sprite as children of the local player's ship when it starts, so
 * they follow it without an update of their own.
 */
#include "client/view/local_player_circle.h"

#include "engine/draw/sprite_renderer.h"
#include "engine/fields.h"
#include "engine/world.h"

static const Registered<LocalPlayerCircle> registered;

void LocalPlayerCircle::Fields(FieldVisitor& field) { field("circleSprite", circleSprite); }

void LocalPlayerCircle::OnLocalPlayerStart() {
  Draw("LocalCircle", 4, {0.7f, 1, 0.78f, 0.9f}, 1.2f);
  Draw("CenterDot", 5, {1, 1, 1, 0.85f}, 0.15f);
}

void LocalPlayerCircle::Draw(const char* name, int order, const Color& color, float size) {
  Object& object = GetWorld().Create(name, &GetObject());
  // A local scale, so the size is multiplied by the ship's own.
  object.SetLocalScale({size, size, 1});
  auto& picture = object.Add<SpriteRenderer>();
  picture.SetSprite(circleSprite);
  picture.SetTint(color);
  picture.SetOrder(order);
}
