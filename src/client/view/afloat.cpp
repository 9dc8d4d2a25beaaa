/*
 * Derives a bobbing and rocking motion from the world's time. Each update overwrites the object's
 * local position and rotation, so a lasting offset belongs on its parent.
 */
#include "client/view/afloat.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/world.h"

static const Registered<Afloat> registered;

static constexpr double secondsPerWave = 3;
static constexpr float rise = 0.02f, tilt = 1;  // units, degrees
static constexpr float steepest = 35, heelPerSecond = 30;

void Afloat::OnCreate() { SetEnabled(!GetWorld().headless); }

void Afloat::OnUpdate() {
  // The id shifts the phase: id 1 runs 0.37 of a wave ahead of id 0.
  const double turn = GetWorld().time / secondsPerWave + GetObject().id * 0.37;
  const auto angle = float((turn - std::floor(turn)) * 2 * std::numbers::pi);
  GetObject().SetLocalPosition({0, rise * std::sin(angle)});
  // The heel reaches 35 degrees after about 1.2 seconds and drops to 0 once isSinking is cleared.
  heel = isSinking ? std::min(heel + heelPerSecond * float(GetWorld().deltaTime), steepest) : 0;
  GetObject().SetLocalRotation(tilt * std::cos(angle) + heel);
}
