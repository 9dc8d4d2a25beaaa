/*
 * Shows a floating announcement over a boss. Spawn builds an object with the text and this
 * component, whose updates then lift it, fade it and finally destroy it, so the caller has nothing
 * to clean up.
 */
#include "world/boss_spawn_text.h"

#include <algorithm>

#include "client/shell/localization_manager.h"
#include "engine/draw/world_text.h"
#include "engine/world.h"

static constexpr float lifetime = 4, fadeStartAt = 2.5f;  // seconds
static constexpr float speed = 0.25f;
static constexpr int orderAboveNumbers = 410;

void BossSpawnText::Spawn(Vec3 boss, const std::string& name) {
  Object& object = World::Current().Create("BossSpawnText");
  object.SetPosition(boss + Vec3(0, 1));
  auto& text = object.Add<WorldText>();
  text.SetStyle({.size = 5.5f, .bold = true, .wrap = false, .align = TextAlign::Center});
  text.SetText(LocalizationManager::TLines(name + "\nhas emerged!"));
  text.SetTint({1, 0.35f, 0.1f, 1});
  text.SetOutline(0.04f, {0, 0, 0, 0.85f});
  text.SetOrder(orderAboveNumbers);
  object.Add<BossSpawnText>();
}

void BossSpawnText::OnUpdate() {
  const auto seconds = float(GetWorld().deltaTime);
  age += seconds;
  if (age >= lifetime) return GetWorld().Destroy(&GetObject());
  GetObject().SetPosition(GetObject().Position() + Vec3(0, speed * seconds));
  // The quotient stays above 1 until fadeStartAt, and min holds the text opaque so long. At 3.25
  // seconds it is 0.75 / 1.5 = 0.5.
  Get<WorldText>()->opacity = std::min((lifetime - age) / (lifetime - fadeStartAt), 1.f);
}
