#pragma once
#include "engine/vector.h"

// How a ship sails before everybody's eyes, on both sides: what sprites, wakes and muzzles go by.
class VisibleCourse {
 public:
  virtual bool IsMovingForVisual() const = 0;
  virtual Vec2 MoveDirForVisual() const = 0;  // length 1, or none

 protected:
  ~VisibleCourse() = default;
};
