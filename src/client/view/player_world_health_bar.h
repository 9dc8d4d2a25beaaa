#pragma once
#include "engine/component.h"
#include "engine/draw/shapes.h"

class PlayerHealth;
class SpriteRenderer;

// The thin bar under a player's ship: as long as its share of hit points, from green to dark red.
// It keeps its size on the screen.
class PlayerWorldHealthBar : public Component {
 public:
  Vec3 barOffset{0, -1.1f, 0};  // from the ship, before scaling like the sizes
  float barWidth = 0.8f, barHeight = 0.04f;

  void SetVisible(bool visible);
  void ForceUpdate();  // shows the hit points of now in full opacity
  static Color GetHealthColor(float fraction);

  void OnCreate() override;
  void OnStart() override;
  void OnUpdate() override;
  void OnLateUpdate() override;

 private:
  SpriteRenderer& AddPiece(const char* name, int order, const Color& color);

  Ref<PlayerHealth> health;
  Ref<SpriteRenderer> border, background, fill;
  int hp = -1, maxHp = -1;
  float filled = 0;  // of the bar's length, 0 to 1
  bool isVisible = true;

  Vec3 shipPlace;  // as last laid out
  float scale = 0, filledPart = -1;
};
