#pragma once
#include <vector>

#include "engine/draw/visual.h"

// The smoke behind a burning shot: puffs that follow each other like the links of a chain, from the
// shot back to the ship that fired it.
class SmokeTail : public Visual {
 public:
  struct Look {
    int puffsOfPicture;
    float spacing;              // world units between two puffs, at most
    float firstSize, lastSize;  // the first one is next to the shot
    Color first, last;
  };
  void Begin(const Look& newLook, const Object* firedBy);

  void OnLateUpdate() override;

 private:
  Affine ToWorld() const override { return {}; }
  Rect LocalBox() const override;
  void Draw(Painter& painter, const Affine& toScreen) const override;

  const Look* look = nullptr;
  Ref<const Object> ship;
  std::vector<Vec2> puffs;
};
