/*
 * Connects the two buttons to FireControl and works out each frame what they look like. Firing
 * counts for cannons and harpoons alike, and one clock serves three waits: cannon reload, harpoon
 * reload and change of equipment.
 */
#include "client/hud/cannon_buttons.h"

#include "client/kit/element.h"
#include "combat/fire_control.h"
#include "combat/harpoon_attack_system.h"
#include "engine/ui/graphic.h"
#include "engine/world.h"

static constexpr Color grey{0.416f, 0.416f, 0.416f};

static void Light(Image& button, bool isOfUse) { button.color = isOfUse ? Color{} : grey; }

void CannonButtons::OnStart() {
  Object* bar = GetWorld().FindInScene("menuja");
  if (!bar) return SetEnabled(false);
  const Element fireButton(bar->Child("kanongati")), stopButton(bar->Child("kanongjun"));
  fire = fireButton.Get()->Get<Image>();
  stop = stopButton.Get()->Get<Image>();
  clock = fireButton("kanongati1").Get<Image>();
  // A click during an attack of either weapon does nothing, so it can't start a second one.
  fireButton.Click(*this, [this] {
    const auto* harpoons = Get<HarpoonAttackSystem>();
    auto& control = *Get<FireControl>();
    if (!control.IsFiring() && !(harpoons && harpoons->IsAutoAttacking())) control.Attack();
  });
  stopButton.Click(*this, [this] { Get<FireControl>()->Stop(); });
}

void CannonButtons::ShowEquipmentChange(float seconds) {
  changeTime = seconds;
  changeEnd = GetWorld().time + seconds;
}

void CannonButtons::OnUpdate() {
  const auto& control = *Get<FireControl>();
  const auto* harpoons = Get<HarpoonAttackSystem>();
  const bool isFiring = control.IsFiring() || (harpoons && harpoons->IsAutoAttacking());
  // The wait is a share of the whole, not seconds: 2 seconds left of a harpoon reload of 8 give
  // 0.25. The first wait that isn't 0 wins, cannons before harpoons.
  float wait = control.ReloadLeft();
  if (wait == 0 && harpoons) wait = harpoons->ReloadRemaining() / harpoons->harpoonReload;
  // One second into a change of 4 seconds this gives 3 / 4 = 0.75; after its end the quotient is
  // negative and becomes 0.
  if (wait == 0 && !isFiring) wait = std::max(float(changeEnd - GetWorld().time) / changeTime, 0.f);
  Light(*fire, wait == 0 && !isFiring && control.CanHitNow());
  Light(*stop, isFiring);
  clock->fill = wait;
}

void CannonButtons::OnDestroy() {
  // The picture belongs to the scene and would otherwise keep its last fill.
  if (clock) clock->fill = 0;
}
