#pragma once
#include "engine/component.h"
#include "player/elite_sprite_set.h"

class SailControl;
class ShipRouteMove;
class SpriteRenderer;

// Shows a player's ship from the side to which it heads, on the sprite of its own object somewhere
// below the ship. While the ship sails straight up, down, left or right, two pictures take turns,
// faster the faster it sails. An elite ship lends it other pictures.
class ShipVisualAnim8Dir_FromDelta : public Component {
 public:
  enum class Dir { Up, Down, Left, Right, UpLeft, UpRight, DownLeft, DownRight };
  static Dir DirFromVector(float x, float y);
  // The picture of a ship with this heading. Where the ones for its present state lack it, a usual
  // one or one from another side stands in.
  static const Sprite& PictureOf(Dir heading, bool isSecond, const EliteSpriteSet::Frames& now,
                                 const EliteSpriteSet::Frames& usual);

  void ResetTrackedPosition();  // the ship did not sail to where it is now
  bool AreSailsLowered() const;

  // Shows the ship with the pictures of a set; those that it lacks stay as they are. An empty set
  // gives the ship its own ones back.
  void ApplyEliteSprites(const EliteSpriteSet& set);
  void RevertToDefaultSprites();

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Rest();
  void Sail();
  float SecondsPerPicture() const;
  void Show();

  EliteSpriteSet ownSprites, sprites;

  bool useMoverSpeed = true;
  float qeliNeSekonde = 6;  // cells a second, if not the mover's
  float framesPerCell = 2;
  int idleAfterFrames = 2;
  float minFrameStep = 0.06f, maxFrameStep = 0.25f;  // seconds

  Ref<SpriteRenderer> picture;
  Ref<ShipRouteMove> mover;
  Ref<SailControl> sails;

  Dir heading = Dir::Down;
  bool isSecondPicture = false;
  float pictureAge = 0;
  int stillFrames = 0;
};
