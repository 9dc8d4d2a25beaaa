#pragma once
#include "combat/short_film.h"

// What a shot looks like where it hits.
class ImpactEffect : public ShortFilm {
 public:
  static void Spawn(Vec3 place, bool isCrit);
};
