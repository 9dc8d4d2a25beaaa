#include "client/view/player_world_health_bar.h"

#include <algorithm>
#include <cmath>

#include "client/kit/palette.h"
#include "client/view/label_scale.h"
#include "combat/player_health.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/world.h"
#include "npc/npc_health_bar.h"

static const Registered<PlayerWorldHealthBar> registered;

static constexpr float borderSize = 0.02f;  // a pixel

void PlayerWorldHealthBar::OnCreate() { SetEnabled(!GetWorld().headless); }

void PlayerWorldHealthBar::OnStart() {
  health = GetObject().GetAbove<PlayerHealth>();
  border = AddPiece("PlayerHealthBarBorder", 98, {0.02f, 0.02f, 0.02f, 0.95f});
  background = AddPiece("PlayerHealthBarBG", 99, {0.08f, 0.08f, 0.08f, 0.9f});
  fill = AddPiece("PlayerHealthBarFill", 100, {0, 1, 0, 1});
  ForceUpdate();
}

SpriteRenderer& PlayerWorldHealthBar::AddPiece(const char* name, int order, const Color& color) {
  auto& piece = GetWorld().Create(name, &GetObject()).Add<SpriteRenderer>();
  piece.SetSprite(NpcHealthBar::GetSharedWhiteSprite());
  piece.SetTint(color);
  piece.SetOrder(order);
  piece.SetEnabled(isVisible);
  return piece;
}

void PlayerWorldHealthBar::SetVisible(bool visible) {
  isVisible = visible;
  for (auto& piece : {border, background, fill})
    if (piece) piece->SetEnabled(visible);
}

Color PlayerWorldHealthBar::GetHealthColor(float fraction) {
  // At every fifth of the way.
  static constexpr Color colors[] = {{0.7f, 0.05f, 0}, {0.85f, 0.2f, 0},    {0.95f, 0.5f, 0},
                                     {0.95f, 0.8f, 0}, {0.5f, 0.78f, 0.2f}, Palette::green};
  const float place = std::clamp(fraction, 0.f, 1.f) * 5;
  const int index = std::min(int(place), 4);
  const Color &low = colors[index], &high = colors[index + 1];
  const float t = place - float(index);
  return {std::lerp(low.r, high.r, t), std::lerp(low.g, high.g, t), std::lerp(low.b, high.b, t), 1};
}

void PlayerWorldHealthBar::ForceUpdate() {
  if (!health || !fill) return;
  hp = health->hp;
  maxHp = health->maxHp;
  filled = maxHp > 0 ? std::clamp(float(hp) / float(maxHp), 0.f, 1.f) : 0;
  fill->SetTint(GetHealthColor(filled));
}

void PlayerWorldHealthBar::OnUpdate() {
  if (health && (health->hp != hp || health->maxHp != maxHp)) ForceUpdate();
}

void PlayerWorldHealthBar::OnLateUpdate() {
  if (!isVisible) return;
  const Vec3 ship = GetObject().Position();
  const float now = LabelScale();
  if (ship == shipPlace && now == scale && filled == filledPart) return;
  shipPlace = ship;
  scale = now;
  filledPart = filled;

  // In steps of a hundredth, or a thin bar would shimmer under a sailing ship.
  auto rounded = [](float place) { return std::nearbyint(place * 100) / 100; };
  const Vec2 place = ship.XY() + LabelPlace(barOffset, scale);
  const Vec2 center{rounded(place.x) - ship.x, rounded(place.y) - ship.y};
  const Vec2 units = UnitsOfShip(GetObject());
  auto lay = [&](SpriteRenderer& piece, Vec2 size, float aside) {
    piece.GetObject().SetLocalPosition({(center.x + aside) * units.x, center.y * units.y});
    piece.GetObject().SetLocalScale({scale * size.x * units.x, scale * size.y * units.y, 1});
  };
  lay(*border, {barWidth + 2 * borderSize, barHeight + 2 * borderSize}, 0);
  lay(*background, {barWidth, barHeight}, 0);
  lay(*fill, {filled * barWidth, barHeight}, -scale * (1 - filled) * barWidth / 2);
}
