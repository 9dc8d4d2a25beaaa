/*
 * Keeps a list of short-lived pictures, moves them and draws them. Each frame OnLateUpdate() makes
 * those that are due, moves all, removes the expired and measures the box around the rest, which
 * LocalBox() hands out. Draw() changes nothing in the list and sends neighbours with the same
 * picture to the painter together.
 */
#include "engine/draw/particles.h"

#include <algorithm>

#include "engine/draw/painter.h"
#include "engine/draw/texture.h"
#include "engine/random.h"
#include "engine/world.h"

static const Registered<Particles> registered;

static const Sprite& SoftDot() {
  static const Sprite dot = [] {
    constexpr int size = 16;
    auto texture = Texture::Create(size, size);
    for (int i = 0; Pixel & pixel : texture->EditPixels()) {
      const Vec2 place = Vec2{float(i % size), float(i / size)} + Vec2{0.5f, 0.5f};
      // Falls from nearly 1 in the middle to 0 at the circle that touches the edges; squaring it
      // makes the rim softer.
      const float light = std::max(1 - (place / (size / 2) - Vec2{1, 1}).SquaredLength(), 0.f);
      pixel = Color{1, 1, 1, light * light};
      ++i;
    }
    texture->KeepFullSizeOnly();  // so that particles of all sizes are drawn in one piece
    return Sprite(texture);
  }();
  return dot;
}

void Particles::Emit(const Particle& particle) {
  if (GetWorld().headless || !IsRunning() || limit == 0) return;
  // New ones are added at the end, so the first is the oldest.
  if (living.size() >= limit) living.erase(living.begin());
  living.push_back({particle});
  // PictureOf() wraps the sum of this and the age around the number of frames.
  living.back().firstFrame = GetWorld().random.Int(0, int(frames.size()));
}

void Particles::Clear() { living.clear(); }

void Particles::OnDisable() {
  Clear();
  Visual::OnDisable();
}

void Particles::OnLateUpdate() {
  const auto seconds = float(GetWorld().deltaTime);
  if (rate > 0 && make) {
    // The fraction waits for the next frame: 50 a second over 0.03 seconds is 1.5, so one is made
    // and 0.5 remains. After a long pause no more than `limit` are made.
    due = std::min(due + rate * seconds, float(limit));
    for (; due >= 1; --due) Emit(make());
  }
  if (living.empty()) return;
  for (Living& one : living) Move(one, seconds);
  // Must come before the box is measured: whatever is left has a life above zero and an age below
  // it, so the division is sound.
  std::erase_if(living, [](const Living& one) { return one.age >= one.life; });

  Vec2 low{1e9f, 1e9f}, high = -low;
  for (const Living& one : living) {
    const float reach = one.size * size(one.age / one.life) / 2;
    low = {std::min(low.x, one.position.x - reach), std::min(low.y, one.position.y - reach)};
    high = {std::max(high.x, one.position.x + reach), std::max(high.y, one.position.y + reach)};
  }
  box = living.empty() ? Rect() : Rect::Between(low, high);
}

void Particles::Move(Living& one, float seconds) const {
  one.age += seconds;
  one.position += one.velocity * seconds;
  if (wandering == 0) return;
  // The noise is read at the particle's place, which slides with time, so close neighbours wander
  // alike. The second reading is taken elsewhere, so that x and y differ.
  const Vec2 at = one.position + Vec2{1, 1} * float(GetWorld().time * 0.2);
  const Vec2 way{SmoothNoise(at) - 0.5f, SmoothNoise(at + Vec2{31, 17}) - 0.5f};
  one.position += way * (2 * wandering * seconds);
}

const SpriteData& Particles::PictureOf(const Living& one) const {
  if (frames.empty()) return sprite ? *sprite : *SoftDot();
  // At an age of 0.12 with 0.05 seconds a frame, two frames have passed; begun at 3, that is 5,
  // and of four frames it shows number 1.
  const auto frame = size_t(one.firstFrame) + size_t(one.age / frameSeconds);
  return *frames[frame % frames.size()];
}

void Particles::Draw(Painter& painter, const Affine& toScreen) const {
  static std::vector<Painter::Square> squares;  // for all: it keeps its room
  squares.clear();
  const SpriteData* picture = nullptr;
  // Half, because a square is given from its middle to its edge.
  const float scale = toScreen.y.Length() / 2;
  const Color tint = Tint();
  for (const Living& one : living) {
    // A new picture sends off the squares of the one before. This keeps the order of the list, but
    // frames that alternate make many small groups.
    if (const SpriteData& next = PictureOf(one); &next != picture) {
      if (picture) painter.Squares(*picture, squares);
      squares.clear();
      picture = &next;
    }
    const float t = one.age / one.life, reach = one.size * size(t) * scale;
    Color shade = one.color * color(t) * tint;
    shade.a *= opacity(t);
    const Vec2 right = Affine::Place({}, one.turn, {reach, reach}).x;
    squares.push_back({toScreen(one.position), right, shade});
  }
  if (picture) painter.Squares(*picture, squares);
}
