/*
 * Makes numbers and icons rise from a hit and fade within about a second. The Spawn methods take
 * an object from the pool through Show and remember it as the last number, so that SpawnIcon and
 * ForceLastTextColor, called after it, can add to it. OnUpdate moves and fades each one, and End
 * cleans it and gives it back to the pool.
 */
#include "client/hud/floating_damage_text.h"

#include <algorithm>

#include "client/view/label_scale.h"
#include "client/view/universal_object_pool.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/draw/world_text.h"
#include "engine/text.h"
#include "engine/world.h"

static constexpr float lifetime = 1.05f, fadeStartAt = 0.65f;  // seconds
// Digits are one unit high, in a number's own units.
static constexpr TextStyle digits{.size = 13.7f, .bold = true, .align = TextAlign::Center};
static constexpr float outline = 0.08f, iconHeight = 1.2f, gap = 0.2f;
static constexpr Color gunpowderColor{0.9f, 0.42f, 0, 1};

// What sets the sorts of text apart. Each object points to one of the four constants below, so
// comparing addresses tells the sort.
struct FloatingDamageText::Kind {
  const char* name;
  int order;
  float pixels;  // its height on a screen 720 high
  Vec2 start;    // from the hit
  Vec2 velocity;
};
const FloatingDamageText::Kind FloatingDamageText::hit{"DmgText", 400, 20, {0, 0.75f}, {0, 0.18f}};
const FloatingDamageText::Kind FloatingDamageText::critical{
    "CritText", 401, 18, {0, 0.75f}, {0.2315f, 0.3859f}};
const FloatingDamageText::Kind FloatingDamageText::healing{
    "HealText", 400, 15, {0, 0.75f}, {0, 0.18f}};
const FloatingDamageText::Kind FloatingDamageText::sign{
    "DmgIcon", 402, 15, {0.5f, 0.35f}, {0, 0.18f}};

// One for each world; empty before the first number, after that number has ended, and in a
// headless world.
static const PerWorld<Ref<FloatingDamageText>> lastNumber;

void FloatingDamageText::Spawn(Vec3 position, int damage, const Color& color) {
  *lastNumber = Show(hit, position, std::to_string(damage), color);
}
void FloatingDamageText::SpawnCrit(Vec3 position, int damage, const Color& color) {
  // Scatters critical hits sideways, so that several on one spot don't cover each other.
  position.x += World::Current().random.Float(-0.2f, 0.2f);
  *lastNumber = Show(critical, position, std::to_string(damage), color);
}
void FloatingDamageText::SpawnHealing(Vec3 position, int amount, const Color& color) {
  *lastNumber = Show(healing, position, Concat("+", amount), color);
}

void FloatingDamageText::OnCreate() {
  text = GetObject().Add<WorldText>();
  text->SetStyle(digits);
  text->SetOutline(outline, {0, 0, 0, 0.85f});
}

FloatingDamageText* FloatingDamageText::Show(const Kind& kind, Vec3 position,
                                             const std::string& text, Color color) {
  // Nothing is drawn here, so callers have to accept null.
  if (World::Current().headless) return nullptr;
  auto& number = UniversalObjectPool::Acquire<FloatingDamageText>();
  number.GetObject().name = kind.name;
  number.GetObject().SetPosition(Vec3(position.XY() + kind.start));
  number.kind = &kind;
  // The object may have been used before, so age, tint and opacity are all set anew.
  number.age = 0;
  // Fading goes through opacity alone, so the colour itself has to be opaque.
  color.a = 1;
  number.text->SetText(text);
  number.text->SetOrder(kind.order);
  number.text->SetTint(color);
  number.text->opacity = 1;
  // Reads kind, so it comes after that is set; otherwise the first frame would have the wrong
  // size.
  number.KeepHeight();
  return &number;
}

void FloatingDamageText::SpawnIcon(Vec3 position, const std::string& spritePath,
                                   const Color& tint) {
  const Sprite icon = Sprites::Load(spritePath);
  if (!icon) return;
  FloatingDamageText* number = lastNumber->Get();
  // With no number to join, the icon stands alone on an empty text, in the middle and with the
  // caller's tint. This sign isn't remembered as the last number, so a further icon gets a sign of
  // its own.
  if (!number) {
    if ((number = Show(sign, position, "", {}))) number->AddIcon(icon, 0, tint);
    return;
  }
  // Gunpowder goes to the left of the number, other icons to the right. It also recolours plain
  // hits, while critical hits and healing keep their colour.
  const bool isGunpowder = ContainsIgnoreCase(spritePath, "gunpowder");
  number->AddIcon(icon, isGunpowder ? -1 : 1, {});
  if (isGunpowder && number->kind == &hit) number->text->SetTint(gunpowderColor);
}

// Beside the number; a third one replaces the second.
void FloatingDamageText::AddIcon(const Sprite& icon, float side, const Color& tint) {
  // The first icon takes slot 0, the second slot 1, and from the third on the index stays at 1.
  // The renderers are kept for the object's next use.
  auto& slot = icons[std::min(iconCount++, 1)];
  if (!slot) slot = GetWorld().Create("EquipIcon", &GetObject()).Add<SpriteRenderer>();
  slot->SetEnabled(true);
  slot->opacity = 1;
  slot->SetSprite(icon);
  slot->SetTint(tint);
  slot->SetOrder(402);
  // Brings icons of any size to a height of 1.2: one 0.6 high is scaled by 2.
  const float scale = iconHeight / icon->Size().y;
  slot->GetObject().SetLocalScale({scale, scale, 1});
  // Distance from the middle of the text to that of the icon: for a text 2 wide, 1 + 0.2 + 0.6 =
  // 1.8.
  const float away = text->TextBounds().width / 2 + gap + iconHeight / 2;
  slot->GetObject().SetLocalPosition({side * away, 0});
}

void FloatingDamageText::ForceLastTextColor(const Color& color) {
  if (*lastNumber) (*lastNumber)->text->SetTint(color);
}

// Repeated every frame, so that the height on the screen follows the scale of the view.
void FloatingDamageText::KeepHeight() {
  const float scale = LabelPixel() * kind->pixels;
  GetObject().SetLocalScale({scale, scale, scale});
}

void FloatingDamageText::End() {
  // Has to be forgotten before the release, or a later icon would land on an object that is back
  // in the pool or shows another number.
  if (*lastNumber == this) *lastNumber = nullptr;
  for (const auto& icon : icons)
    if (icon) icon->SetEnabled(false);
  iconCount = 0;
  UniversalObjectPool::Release(*this);
}

void FloatingDamageText::OnUpdate() {
  const auto seconds = float(GetWorld().deltaTime);
  age += seconds;
  if (age >= lifetime) return End();
  KeepHeight();
  GetObject().SetPosition(GetObject().Position() + Vec3(kind->velocity * seconds));
  // Above 1, and so cut to 1, until 0.65 seconds; at 0.85 it is 0.2 / 0.4 = 0.5, and at 1.05 the
  // text ends.
  const float opacity = std::min((lifetime - age) / (lifetime - fadeStartAt), 1.f);
  text->opacity = opacity;
  for (const auto& icon : icons)
    if (icon) icon->opacity = opacity;
}
