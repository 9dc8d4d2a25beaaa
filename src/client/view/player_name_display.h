#pragma once
#include <string>
#include <tuple>

#include "engine/component.h"
#include "engine/draw/shapes.h"

class ShipIdentity;
class ShipRouteMove;
class SpriteRenderer;
class WorldText;

// Writes under a player's ship who sails it: guild and name between the medals, then the server and
// the player's number. All of it keeps its size on the screen. The ship's health bar comes along.
class PlayerNameDisplay : public Component {
 public:
  // Where the picture is of the badge that a captain wears; empty without one.
  static std::string BadgePicture(const ShipIdentity& ship);

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnStart() override;
  void OnUpdate() override;
  void OnLateUpdate() override;

 private:
  SpriteRenderer& AddMedal(const char* name);
  void ShowIdentity();
  void PlaceMedals();

  // Offsets are in units of the label, sizes in points.
  Vec3 nameOffset{0, -0.55f}, idOffset{0, -0.65f}, seerHpOffset{0, -0.98f};
  float nameFontSize = 2.2f, idFontSize = 1.5f;
  Color nameColor, idColor{0.7f, 0.7f, 0.7f, 1};
  std::string serverName = "TEST1";
  Vec3 barOffset{0, -1.1f};
  float barWidth = 0.8f, barHeight = 0.07f;

  Ref<ShipRouteMove> ship;
  Ref<WorldText> name, id;
  Ref<SpriteRenderer> medal, bpMedal;  // to the left and right of the name

  // Name, guild and badges as last written.
  std::tuple<std::string, std::string, int, int, int, bool, bool> shown;
  float scale = 0;
};
