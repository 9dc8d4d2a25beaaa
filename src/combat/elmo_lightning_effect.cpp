/*
 * Draws lightning around a ship for a given time. Spawn hangs a child object on the ship; OnCreate
 * sets up the mesh and the sparks and strikes at once, and OnUpdate strikes again at intervals,
 * fades both towards the end and destroys the object. A strike empties the mesh and refills it:
 * Strike places the bolts and their twigs, AddBolt lays a wide glow and a thin core along each,
 * and AddLine writes corners and triangles.
 */
#include "combat/elmo_lightning_effect.h"

#include <algorithm>

#include "engine/draw/mesh_renderer.h"
#include "engine/draw/particles.h"
#include "engine/world.h"

static constexpr float strikeInterval = 0.05f, fadeTime = 1.5f;
static constexpr int orderOverShips = 13;
static constexpr int mainBolts = 10, twigsOfBolt = 2;
static constexpr float reach = 0.9f, reachOfTwig = 0.4f;  // world units
static constexpr float sparksPerSecond = 60;
static constexpr Color white{0.95f, 0.97f, 1}, blue{0.55f, 0.8f, 1};

// Lengths are world units.
struct ElmoLightningEffect::Kind {
  int pieces;
  // The chance is rolled for each line, so a bolt may show its glow without its core.
  float jaggedness, thickness, chanceToMiss;
};
struct ElmoLightningEffect::Light {
  float width;
  Curve<Color> color;  // from the ship outwards
};

static Vec2 Direction(float degrees) {
  const float angle = degrees * 0.017453292f;
  return {std::cos(angle), std::sin(angle)};
}

ElmoLightningEffect& ElmoLightningEffect::Spawn(Object& ship, float seconds) {
  auto& made = ship.GetWorld().Create("ElmoLightning", &ship).Add<ElmoLightningEffect>();
  made.GetObject().SetLocalPosition({});
  // Until this is set the lifetime is 0, and an update would end the effect at once.
  made.lifetime = seconds;
  return made;
}

void ElmoLightningEffect::OnCreate() {
  bolts = GetObject().Add<MeshRenderer>();
  bolts->SetOrder(orderOverShips);
  sparks = GetObject().Add<Particles>();
  sparks->SetOrder(orderOverShips + 1);
  // The sparks start around zero, which is the ship's place only as long as they are counted from
  // this object.
  sparks->inWorld = false;
  sparks->limit = 50;
  sparks->size = {{0, 1}, {0.5f, 0.6f}, {1, 0}};
  sparks->rate = sparksPerSecond;
  sparks->make = [&random = GetWorld().random] {
    const Vec2 way = Direction(random.Float(0, 360));
    return Particles::Particle{.position = way * random.Float(0, 0.08f),
                               .velocity = way * random.Float(0.8f, 2),
                               .life = random.Float(0.15f, 0.4f),
                               .size = random.Float(0.03f, 0.08f),
                               .color = Lerp(white, blue, random.Float(0, 1))};
  };
  Strike();
}

void ElmoLightningEffect::OnUpdate() {
  const auto passed = float(GetWorld().deltaTime);
  age += passed;
  if (age >= lifetime) return GetWorld().Destroy(&GetObject());
  sinceStrike += passed;
  if (sinceStrike >= strikeInterval) Strike();
  // A short effect doesn't fade: one of 1 second would otherwise start dimmed, at 1 / 1.5 = 0.67.
  if (lifetime <= fadeTime) return;
  // Stays 1 until 1.5 seconds are left: with a lifetime of 5 it falls from 3.5 on and is 0.5 at
  // 4.25.
  const float strength = std::min((lifetime - age) / fadeTime, 1.f);
  bolts->SetTint({1, 1, 1, strength});
  sparks->SetTint({1, 1, 1, strength});
  sparks->rate = sparksPerSecond * strength;
}

void ElmoLightningEffect::Strike() {
  static constexpr Kind main{8, 0.18f, 1, 0.12f}, twig{5, 0.144f, 0.65f, 0.18f};
  sinceStrike = 0;
  bolts->corners.clear();
  bolts->triangles.clear();
  Random& random = GetWorld().random;
  for (int i = 0; i < mainBolts; ++i) {
    // Ten steps of 36 degrees, each bolt shifted by up to 18 either way, so neighbours are at most
    // 72 apart.
    const float angle = 360.f / mainBolts * float(i) + random.Float(-18, 18);
    const float length = reach * random.Float(0.55f, 1);
    AddBolt(main, {}, angle, length);
    for (int j = 0; j < twigsOfBolt; ++j) {
      // A twig starts on the straight way of its bolt, 25 to 65 percent along, whatever jags the
      // bolt itself has.
      const Vec2 fork = Direction(angle) * (length * random.Float(0.25f, 0.65f));
      AddBolt(twig, fork, angle + random.Float(-55, 55), reachOfTwig * random.Float(0.4f, 1));
    }
  }
}

void ElmoLightningEffect::AddBolt(const Kind& kind, Vec2 from, float angle, float length) {
  static const Light glow{0.06f,
                          {{0, {0.25f, 0.45f, 1, 0.5f}},
                           {0.5f, {0.25f, 0.45f, 1, 0.35f}},
                           {1, {0.15f, 0.3f, 0.8f, 0}}}};
  static const Light core{
      0.018f,
      {{0, white}, {0.35f, blue}, {0.8f, {0.5f, 0.7f, 1, 0.5f}}, {1, {0.15f, 0.3f, 0.8f, 0}}}};
  const Vec2 way = Direction(angle) * length;
  // The glow goes in first so that the core lies over it. Each rolls its own jags, so their paths
  // differ a little.
  AddLine(kind, glow, from, way);
  AddLine(kind, core, from, way);
}

// Three corners across the line at each joint: it is brightest in its middle.
void ElmoLightningEffect::AddLine(const Kind& kind, const Light& light, Vec2 from, Vec2 way) {
  static const Curve<float> taper{{0, 1.8f}, {0.15f, 1.2f}, {0.5f, 1}, {1, 0.1f}};
  Random& random = GetWorld().random;
  if (random.Float(0, 1) <= kind.chanceToMiss) return;
  const float width = light.width * kind.thickness * random.Float(0.6f, 1.4f);
  // A unit vector across the line, so the way must not have length 0; the shortest twig is 0.4 *
  // 0.4 = 0.16 long.
  const Vec2 aside = Vec2{-way.y, way.x} / way.Length();
  for (int i = 0; i <= kind.pieces; ++i) {
    const float along = float(i) / float(kind.pieces);
    // The sine holds both ends in place, so that a line starts exactly at its fork; halfway a main
    // bolt strays by up to 0.18.
    const float jag = std::sin(along * 3.1415927f) * random.Float(-1, 1) * kind.jaggedness;
    const Vec2 at = from + way * along + aside * jag, edge = aside * (width * taper(along));
    // The rim keeps the colour and loses the opacity, so the light fades out sideways without a
    // change of hue.
    const Pixel middle = light.color(along), rim(middle.r, middle.g, middle.b, 0);
    const int first = int(bolts->corners.size());
    bolts->corners.insert(bolts->corners.end(), {{at + edge, rim}, {at, middle}, {at - edge, rim}});
    if (i == 0) continue;
    // Two quads join this joint to the one before. With first = 3, a is 0 and then 1; for 0 the
    // triangles are 0, 1, 4 and 0, 4, 3.
    for (int a = first - 3; a < first - 1; ++a)
      bolts->triangles.insert(bolts->triangles.end(), {a, a + 1, a + 4, a, a + 4, a + 3});
  }
}
