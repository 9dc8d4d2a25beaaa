#pragma once
#include <vector>

#include "engine/component.h"
#include "engine/vector.h"
#include "world/map_followers.h"

class Sprite;
class SpriteRenderer;

// Pictures that show one after the other, once, what has just happened somewhere. Each kind derives
// from it. Then it waits in UniversalObjectPool for the next time.
class ShortFilm : public Component, public TransientEffect {
 public:
  void OnCreate() override;
  void OnUpdate() override;

 protected:
  void Play(const std::vector<Sprite>& newPictures, float seconds, Vec3 place, float size);

 private:
  Ref<SpriteRenderer> screen;
  const std::vector<Sprite>* pictures = nullptr;
  float length = 1, age = 0;  // seconds
};
