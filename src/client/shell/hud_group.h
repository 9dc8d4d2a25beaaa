#pragma once
#include <string>
#include <vector>

#include "engine/draw/shapes.h"
#include "engine/ref.h"
#include "engine/ui/rect_transform.h"

// Elements of the HUD that the player moves as one. Until he does, they stand where the scene has
// them; what he chose outlasts restarts. A group whose first element has a part "rotate" can be
// stood upright.
class HudGroup {
 public:
  std::string displayName;

  void Fields(FieldVisitor& field);

  struct Part {
    Ref<RectTransform> element;
    RectPlace home;  // in the scene
    Vec2 place;      // where the player wants it
  };
  const std::vector<Part>& Parts();  // none if the scene lacks them
  Object* TurnHandle();              // or none
  bool IsTurned() const { return isTurned; }
  Rect ScreenBounds() const;

  void MoveBy(Vec2 pixels);
  void Turn();
  void Save();
  void Load();
  void Reset();

  // Once a frame: puts what the player has moved where he wants it, but whole onto the screen.
  // Otherwise a group may give way to a neighbour: it stands above it, or left of an upright one.
  void Arrange();

 private:
  void Take();
  void SetTurned(bool turned);
  void Put(float scale);
  void GiveWay();

  std::string key;                    // in the settings
  std::vector<std::string> elements;  // their names
  Ref<RectTransform> neighbour;
  std::vector<Part> parts;
  bool isMoved = false, isTurned = false;
  Vec2 push;  // from where the player wants it to where there is room, in units
};
