#pragma once
#include <cmath>
#include <vector>

#include "engine/component.h"

class Visual;

// Lets somebody else's ship or an animal appear gradually when it comes into sight, with its name
// and health bar, and disappear towards the end of a range if it has one.
class EntityFadeEffect : public Component {
 public:
  float interestRange = 500;  // world units; most never get that far

  void StartFadeIn();
  bool IsFading() const { return age < fadeInDuration || CurrentAlpha() < 0.99f; }
  float CurrentAlpha() const { return alpha; }

  void Fields(FieldVisitor& field) override;
  void OnCreate() override;
  void OnUpdate() override;

 private:
  bool IsOnShownMap() const;
  void FindParts();
  void Show(float opacity);
  void FadeWithDistance();

  float fadeInDuration = 1.6f;                                // seconds
  float fadeOutStartPercent = 0.6f, nameHidePercent = 0.55f;  // of the range

  std::vector<Ref<Visual>> parts;
  float age = INFINITY;  // of the fade-in, seconds
  float alpha = 1;
  bool wasOnShownMap = true, areNamesHidden = false;
  double nextLook = 0;
};
