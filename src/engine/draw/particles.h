#pragma once
#include <functional>
#include <vector>

#include "engine/draw/curve.h"
#include "engine/draw/sprite.h"
#include "engine/draw/visual.h"

// Many small pictures that live for a moment each: foam, sparks, smoke. Whoever owns them emits
// every one, or says how the next one is made and how many there are in a second. While none lives
// they cost nothing.
class Particles : public Visual {
 public:
  struct Particle {
    Vec2 position, velocity;  // units, and units a second
    float life = 1;           // seconds
    float size = 0.1f;
    Color color;
    float turn = 0;  // degrees
  };

  Sprite sprite;               // a soft round dot if none is set
  std::vector<Sprite> frames;  // or these in turn; each particle begins with one of its own
  float frameSeconds = 0.05f;
  size_t limit = 100;   // beyond it, the oldest one gives way
  bool inWorld = true;  // they stay behind when the object moves on
  float wandering = 0;  // units a second, to and fro

  // Over the life of each; they multiply its own values.
  Curve<float> size = 1;
  Curve<Color> color = Color();
  Curve<float> opacity = 1;

  // Places and velocities are the world's, or the object's with `inWorld` off.
  void Emit(const Particle& particle);
  void Clear();

  float rate = 0;  // made each second by `make`
  std::function<Particle()> make;

  void OnLateUpdate() override;
  void OnDisable() override;

 private:
  struct Living : Particle {
    float age = 0;
    int firstFrame = 0;
  };
  void Move(Living& one, float seconds) const;
  const SpriteData& PictureOf(const Living& one) const;
  Affine ToWorld() const override { return inWorld ? Affine() : Visual::ToWorld(); }
  Rect LocalBox() const override { return box; }
  void Draw(Painter& painter, const Affine& toScreen) const override;

  std::vector<Living> living;  // the oldest first
  float due = 0;               // of the rate, not yet made
  Rect box;
};
