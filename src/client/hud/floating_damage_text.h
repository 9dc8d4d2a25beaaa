#pragma once
#include <string>

#include "engine/component.h"
#include "engine/vector.h"
#include "world/map_followers.h"

class Sprite;
class SpriteRenderer;
class WorldText;

// A number that rises from a ship or animal and tells what a hit took or a repair gave. It keeps
// its height on the screen. Then it waits in UniversalObjectPool for the next hit.
class FloatingDamageText : public Component, public TransientEffect {
 public:
  static void Spawn(Vec3 position, int damage, const Color& color);
  static void SpawnCrit(Vec3 position, int damage, const Color& color = {0.78f, 0.63f, 0.02f, 1});
  static void SpawnHealing(Vec3 position, int amount, const Color& color);

  // Belong to the last number: the sign of what had its share in it, and another colour. A sign
  // without a number floats alone, in its tint.
  static void SpawnIcon(Vec3 position, const std::string& spritePath, const Color& tint);
  static void ForceLastTextColor(const Color& color);

  void OnCreate() override;
  void OnUpdate() override;

 private:
  struct Kind;
  static const Kind hit, critical, healing, sign;
  static FloatingDamageText* Show(const Kind& kind, Vec3 position, const std::string& text,
                                  Color color);
  void AddIcon(const Sprite& icon, float side, const Color& tint);
  void KeepHeight();
  void End();

  const Kind* kind = nullptr;
  Ref<WorldText> text;
  Ref<SpriteRenderer> icons[2];
  int iconCount = 0;
  float age = 0;
};
