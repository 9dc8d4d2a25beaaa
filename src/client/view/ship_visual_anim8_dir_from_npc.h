#pragma once
#include "client/view/ship_visual_anim8_dir.h"

class NpcRouteMove;
class NpcShip;

// Shows a computer ship from the side to which it heads, and burning once it is badly hurt, on the
// sprite of its own object somewhere below the ship. Small changes of its course don't turn it.
class ShipVisualAnim8Dir_FromNpc : public Component {
 public:
  Sprite originalSprite;  // its portrait

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;

 private:
  bool IsDamaged() const;
  void Turn();
  void Show();

  std::string sprites;             // the resource
  float frameStepSeconds = 0.18f;  // for which a picture is shown under way
  float damagedThreshold = 0.24f;  // of its hit points
  EliteSpriteSet::Frames whole, damaged;

  Ref<SpriteRenderer> picture;
  Ref<NpcRouteMove> mover;
  Ref<NpcShip> ship;

  ShipVisualAnim8Dir_FromDelta::Dir heading = ShipVisualAnim8Dir_FromDelta::Dir::Down;
  Vec2 turnedTo;  // the course at its last turn
  bool isSecondPicture = false;
  float pictureAge = 0;
  int stillFrames = 0;
};
