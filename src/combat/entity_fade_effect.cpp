/*
 * Sets the opacity of what is visible below an object: rising with time after it appears, then
 * falling with its distance from the local player's ship. OnUpdate runs either the fade-in or, at
 * intervals, FadeWithDistance; both hand their result to Show, which writes it to the parts. Show
 * gathers the parts when the list is empty, and StartFadeIn empties it so that they are looked up
 * anew.
 */
#include "combat/entity_fade_effect.h"

#include <algorithm>

#include "engine/draw/world_text.h"
#include "engine/fields.h"
#include "engine/world.h"
#include "net/net_identity.h"
#include "net/network.h"
#include "world/map_zone_manager.h"

static const Registered<EntityFadeEffect> registered;

static constexpr double lookInterval = 0.05;

void EntityFadeEffect::Fields(FieldVisitor& field) {
  field("fadeInDuration", fadeInDuration);
  field("interestRange", interestRange);
  field("fadeOutStartPercent", fadeOutStartPercent);
  field("nameHidePercent", nameHidePercent);
}

void EntityFadeEffect::OnCreate() { SetEnabled(!GetWorld().headless); }

void EntityFadeEffect::StartFadeIn() {
  if (GetWorld().headless || Get<NetIdentity>()->IsLocalPlayer()) return;
  age = alpha = 0;
  areNamesHidden = false;
  parts.clear();
}

bool EntityFadeEffect::IsOnShownMap() const {
  const auto* resident = Get<MapResident>();
  return !resident || MapZoneManager::ShouldShowObjectForLocalMap(resident->HomeMapId());
}

void EntityFadeEffect::OnUpdate() {
  const bool isOnShownMap = IsOnShownMap();
  // Starts a fade-in in the one update in which the object comes onto the shown map. The flag
  // begins as true, so an object that is there from the start doesn't fade in by this path.
  if (!std::exchange(wasOnShownMap, isOnShownMap) && isOnShownMap) StartFadeIn();
  // The age begins at infinity, so no fade-in runs until StartFadeIn sets it to 0.
  if (age < fadeInDuration) {
    age += float(GetWorld().deltaTime);
    Show(std::min(age / fadeInDuration, 1.f));
  } else if (GetWorld().time >= nextLook) {
    nextLook = GetWorld().time + lookInterval;
    FadeWithDistance();
  }
}

void EntityFadeEffect::FadeWithDistance() {
  const NetIdentity* own = LocalPlayer();
  if (!own || own == Get<NetIdentity>()) return;
  const float distance = (own->GetObject().Position() - GetObject().Position()).Length();
  const float start = interestRange * fadeOutStartPercent;
  const float nameEnd = interestRange * nameHidePercent;
  const bool wereNamesHidden = areNamesHidden;
  // With a range of 500, names go beyond 300 and return below 261.25. In between they stay as they
  // are, so they don't flicker at a border.
  if (distance > start)
    areNamesHidden = distance > nameEnd;
  else if (distance < nameEnd * 0.95f)
    areNamesHidden = false;
  // With a range of 500, fading starts at 300: at 400 the opacity is 100 / 200 = 0.5.
  const float next = std::clamp((interestRange - distance) / (interestRange - start), 0.f, 1.f);
  if (next != alpha || areNamesHidden != wereNamesHidden) Show(next);
}

// Rings tell whom the player fights, so they never fade.
void EntityFadeEffect::FindParts() {
  for (Visual* part : GetObject().GetAllBelow<Visual>(true))
    if (part->GetObject().name != "SelectRing" && part->GetObject().name != "AttackRing")
      parts.push_back(part);
}

void EntityFadeEffect::Show(float opacity) {
  alpha = opacity;
  if (parts.empty()) FindParts();
  for (const auto& part : parts) {
    // A part may have been destroyed since the list was made.
    if (!part) continue;
    const bool isHidden = areNamesHidden && dynamic_cast<const WorldText*>(part.Get());
    part->opacity = isHidden ? 0 : alpha;
  }
}
