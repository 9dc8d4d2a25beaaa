/*
 * Draws the bar from stacked sprites that are children of the ship, and keeps it in step with the
 * hit points a subclass reads. An update compares these with the ones shown and recolors the fill
 * on a change; the late update then lays out the pieces if the ship, the label scale or the filled
 * part changed. The numbers follow their own rule of who may read them.
 */
#include "client/view/world_health_bar.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "client/kit/palette.h"
#include "client/view/label_scale.h"
#include "combat/seers_vision_ability.h"
#include "engine/draw/glyph_atlas.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/draw/world_text.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_identity.h"

static constexpr float borderSize = 0.02f;  // a pixel
static constexpr float numbersSize = 2.2f;
static constexpr Color numbersColor{0.75f, 0.9f, 1, 0.9f};

float WorldHealthBar::HitPoints::Fraction() const {
  return most > 0 ? std::clamp(float(now) / float(most), 0.f, 1.f) : 0;
}

void WorldHealthBar::Fields(FieldVisitor& field) {
  field("barOffset", barOffset);
  field("seerHpOffset", seerHpOffset);
  field("barWidth", barWidth);
  field("barHeight", barHeight);
}

void WorldHealthBar::OnCreate() { SetEnabled(!GetWorld().headless); }

void WorldHealthBar::OnStart() {
  // From the same texture as the names, so that all labels are drawn in one piece.
  const Sprite& white = GlyphAtlas::Get().White();
  // The orders 97 to 102 stack the pieces: ornament, border, background, fill and then the
  // numbers.
  if (const Sprite picture = Ornament()) ornament = AddPiece("HealthBarOrnament", 97, picture, {});
  border = AddPiece("HealthBarBorder", 98, white, {0.02f, 0.02f, 0.02f, 0.95f});
  background = AddPiece("HealthBarBG", 99, white, {0.08f, 0.08f, 0.08f, 0.9f});
  fill = AddPiece("HealthBarFill", 100, white, {});
  numbers = AddLabel(GetObject(), "SeerHpLabel", numbersSize, 102);
  numbers->SetTint(numbersColor);
  numbers->SetEnabled(false);
  ForceUpdate();
}

SpriteRenderer& WorldHealthBar::AddPiece(const char* name, int order, const Sprite& sprite,
                                         const Color& color) {
  auto& piece = GetWorld().Create(name, &GetObject()).Add<SpriteRenderer>();
  piece.SetSprite(sprite);
  piece.SetTint(color);
  piece.SetOrder(order);
  // Honors a SetVisible that came before the pieces existed.
  piece.SetEnabled(isVisible);
  return piece;
}

// The numbers are not switched here; the next ShowNumbers takes isVisible into account.
void WorldHealthBar::SetVisible(bool visible) {
  isVisible = visible;
  for (auto& piece : {ornament, border, background, fill})
    if (piece) piece->SetEnabled(visible);
}

Color WorldHealthBar::GetHealthColor(float fraction) {
  // At every fifth of the way.
  static constexpr Color colors[] = {{0.7f, 0.05f, 0}, {0.85f, 0.2f, 0},    {0.95f, 0.5f, 0},
                                     {0.95f, 0.8f, 0}, {0.5f, 0.78f, 0.2f}, Palette::green};
  const float place = std::clamp(fraction, 0.f, 1.f) * 5;
  // At full health the place is 5, and the limit of 4 keeps the upper color inside the table, with
  // t at 1. Half health gives place 2.5, so index 2 and a color midway between the third and the
  // fourth.
  const int index = std::min(int(place), 4);
  const Color &low = colors[index], &high = colors[index + 1];
  const float t = place - float(index);
  return {std::lerp(low.r, high.r, t), std::lerp(low.g, high.g, t), std::lerp(low.b, high.b, t), 1};
}

std::string WorldHealthBar::FormatHp(int value) {
  if (value < 1000) return std::to_string(value);
  const bool isMillion = value > 999999;
  char text[16];
  std::snprintf(text, sizeof text, "%.1f%c", value / (isMillion ? 1e6 : 1e3),
                isMillion ? 'M' : 'k');
  return text;
}

void WorldHealthBar::ForceUpdate() {
  // Before OnStart there is nothing to color; OnStart calls this again once the pieces are there.
  if (!fill) return;
  shown = ReadHitPoints();
  filled = shown.Fraction();
  fill->SetTint(GetHealthColor(filled));
}

void WorldHealthBar::OnUpdate() {
  if (ReadHitPoints() != shown) ForceUpdate();
  ShowNumbers();
}

void WorldHealthBar::ShowNumbers() {
  const bool isRead = isVisible && shown.now > 0 && shown.most > 0 &&
                      !Get<NetIdentity>()->IsLocalPlayer() &&
                      SeersVisionAbility::ShouldShowHpAt(GetObject().Position());
  numbers->SetEnabled(isRead);
  // The text is written just while it can be read. What changed in the meantime shows up as a
  // difference from written when the numbers return.
  if (!isRead || written == shown) return;
  written = shown;
  numbers->SetText(Concat("HP: ", FormatHp(shown.now), " / ", FormatHp(shown.most)));
}

void WorldHealthBar::OnLateUpdate() {
  if (!isVisible) return;
  const Vec3 ship = GetObject().Position();
  const float now = LabelScale();
  // The starting values of scale and filledPart, 0 and -1, differ from real ones, so the first
  // layout isn't skipped.
  if (ship == shipPlace && now == scale && filled == filledPart) return;
  if (now != scale) PlaceLabel(numbers->GetObject(), seerHpOffset, now);
  shipPlace = ship;
  scale = now;
  filledPart = filled;

  // In steps of a hundredth, or a thin bar would shimmer under a sailing ship.
  auto rounded = [](float place) { return std::nearbyint(place * 100) / 100; };
  const Vec2 place = ship.XY() + LabelPlace(GetObject(), barOffset, scale);
  // The rounding is done on the place in the world, and the ship's exact position is then taken
  // off, since the pieces are placed relative to it. Rounding the offset alone would leave the
  // shimmer.
  const Vec2 center{rounded(place.x) - ship.x, rounded(place.y) - ship.y};
  const Vec2 units = UnitsOfShip(GetObject());
  auto lay = [&](SpriteRenderer& piece, Vec2 size, float aside) {
    piece.GetObject().SetLocalPosition({(center.x + aside) * units.x, center.y * units.y});
    piece.GetObject().SetLocalScale({scale * size.x * units.x, scale * size.y * units.y, 1});
  };
  if (ornament) lay(*ornament, {1, 1}, 0);
  lay(*border, {barWidth + 2 * borderSize, barHeight + 2 * borderSize}, 0);
  lay(*background, {barWidth, barHeight}, 0);
  // Sprites grow from their middle, so the fill moves left by half of what is missing. At a
  // quarter of a 0.8 bar and scale 1 it is 0.2 wide and moves by 0.3, which puts its left end at
  // -0.4, that of the background.
  lay(*fill, {filled * barWidth, barHeight}, -scale * (1 - filled) * barWidth / 2);
}
