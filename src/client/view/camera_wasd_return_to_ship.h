#pragma once
#include "engine/component.h"
#include "engine/vector.h"
#include "world/map_followers.h"

class Camera;
class Image;
class Object;
class ShipRouteMove;

// Drives the main camera. It follows the own ship until the player looks around with the keys, the
// joystick or the pointer held at the edge of the view, and returns to the ship on the focus key or
// button. It looks past the sea's edge just so far that menus never cover what sails there.
class CameraWASD_ReturnToShip : public Component, public MapView {
 public:
  Ref<Object> follow;  // the own ship; none before the player has one

  static bool IsMouseInBorderScrollZone();  // whether or not a button is held

  void JumpTo(Vec2 place, bool keepFree);
  void ToggleFocus();
  void FocusShipFromMobile();  // to the ship in any case
  void OnRespawnSnap();
  void UpdateSeaBounds(BoxCollider&) override;  // the ship is on another map
  void ClampCamera();

  static constexpr int lateNumber = -1000;  // labels, fog and overlays go by where it looks
  void Fields(FieldVisitor& field) override;
  void OnStart() override;
  void OnUpdate() override;
  void OnLateUpdate() override;

 private:
  void FindShip();
  Vec2 WantedMovement() const;
  Vec2 BorderUnderPointer() const;
  void Roam(Vec2 movement);
  void ReturnToShip(int frames);
  Vec2 PlaceOverShip() const;
  void MoveTo(Vec2 place);

  Vec3 offset{0, -5, -10};
  float smoothTime = 0.08f;

  Ref<Camera> camera;
  Ref<ShipRouteMove> mover;
  Ref<Image> focusPicture;
  bool isFree = false;
  int snapFrames = 0;    // in which the camera sits right on the ship
  int movingFrames = 0;  // for which a ship that stopped still counts as moving
};
