#pragma once
#include <string>

#include "engine/component.h"
#include "engine/draw/sprite.h"

class SpriteRenderer;
class WorldText;

// The thin bar under a ship or creature: as long as its share of hit points, from green to dark
// red. Whoever has the seer's vision on reads the numbers below it. All of it keeps its size on the
// screen.
class WorldHealthBar : public Component {
 public:
  struct HitPoints {
    int now = 0, most = 0;
    float Fraction() const;
    bool operator==(const HitPoints&) const = default;
  };
  virtual HitPoints ReadHitPoints() const = 0;
  static Color GetHealthColor(float fraction);
  static std::string FormatHp(int value);  // 950, 1.5k, 2.5M

  // In units of the labels.
  Vec3 barOffset{0, -0.8f}, seerHpOffset{0, -0.95f};
  float barWidth = 0.8f, barHeight = 0.07f;

  void SetVisible(bool visible);
  void ForceUpdate();  // shows the hit points of now

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnStart() override;
  void OnUpdate() override;
  void OnLateUpdate() override;

 protected:
  // Lies behind the bar; none for most.
  virtual Sprite Ornament() const { return {}; }

 private:
  SpriteRenderer& AddPiece(const char* name, int order, const Sprite& sprite, const Color& color);
  void ShowNumbers();

  Ref<SpriteRenderer> ornament, border, background, fill;
  Ref<WorldText> numbers;
  HitPoints shown{-1, -1}, written;
  float filled = 0;  // of the bar's length, 0 to 1
  bool isVisible = true;

  Vec3 shipPlace;  // as last laid out
  float scale = 0, filledPart = -1;
};
