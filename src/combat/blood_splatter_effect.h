#pragma once
#include "combat/short_film.h"

// The blood of a sea animal in the water.
class BloodSplatterEffect : public ShortFilm {
 public:
  static void Spawn(Vec3 place);
};
