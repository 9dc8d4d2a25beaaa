/*
 * Draws the ranges of the own ship's weapons while its vision is on, and tells whether hit points
 * at a place may be shown. OnLateUpdate creates or removes both rings when the vision changes and
 * then refreshes their ranges each frame. ShouldShowHpAt reads those same ranges, so what is shown
 * agrees with the rings drawn.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "client/shell/localization_manager.h"
#include "client/view/label_scale.h"
#include "client/view/local_vision_fog_overlay.h"
#include "combat/harpoon_attack_system.h"
#include "combat/npc_click_attack.h"
#include "combat/seers_vision_ability.h"
#include "engine/draw/line.h"
#include "engine/draw/world_text.h"
#include "engine/world.h"
#include "market/market_ui.h"
#include "net/net_identity.h"
#include "player/player_inventory.h"
#include "world/range_helper.h"

static constexpr int pointsOfRing = 80;
static constexpr int orderOnSea = 1;
static constexpr float captionSize = 2.4f;  // points

void SeersVisionAbility::OnLocalPlayerStart() {
  if (!GetWorld().headless) GetObject().GetOrAdd<LocalVisionFogOverlay>();
}

void SeersVisionAbility::TryActivateVision() const {
  // Spares a useless request; the server tests both conditions again when it consumes the item.
  if (!IsVisionActive() && Get<PlayerInventory>()->HasAmmo(seerVisionId)) CmdActivateVision();
}

bool SeersVisionAbility::ShouldShowHpAt(const Vec3& place) {
  const NetIdentity* ship = LocalPlayer();
  const auto* vision = ship ? ship->Get<SeersVisionAbility>() : nullptr;
  // The vision's state isn't asked for here: without rings both ranges are 0, and a range of 0
  // contains nothing. The wider of the two rings counts.
  return vision &&
         RangeHelper::IsInEllipseRange(ship->GetObject().Position(), place,
                                       std::max(vision->cannons.range, vision->harpoons.range));
}

float SeersVisionAbility::CannonRange() const {
  const auto& weapons = *Get<NpcClickAttack>();
  float range = Get<PlayerInventory>()->GetMaxRange(Get<MarketUI>());
  // Repair cannons count only if some are fitted, and may widen the range but not narrow it.
  if (weapons.CountCannonsFor(NpcClickAttack::RepairAmmoId) > 0)
    range = std::max(range, MarketUI::GetRange(NpcClickAttack::RepairCannonId));
  return range > 0 ? range : weapons.fallbackRange;
}

float SeersVisionAbility::HarpoonRange() const { return Get<HarpoonAttackSystem>()->harpoonRange; }

void SeersVisionAbility::OnLateUpdate() {
  if (!IsLocalPlayer() || GetWorld().headless) return;
  const bool isOn = IsVisionActive();
  // The cannon ring's line stands for both rings, which are made and removed together.
  if (isOn != bool(cannons.line)) {
    ShowRing(cannons, "Cannon range", isOn);
    ShowRing(harpoons, "Harpoon range", isOn);
  }
  if (!isOn) return;
  SetRange(cannons, CannonRange());
  SetRange(harpoons, HarpoonRange());
}

void SeersVisionAbility::ShowRing(RangeRing& ring, const char* name, bool isShown) {
  if (ring.line) GetWorld().Destroy(&ring.line->GetObject());
  // Also sets the range back to 0, which ends ShouldShowHpAt's answer and makes SetRange fill the
  // next line with points.
  ring = {};
  if (!isShown) return;
  Object& object = GetWorld().Create(name, &GetObject());
  ring.line = object.Add<Line>();
  ring.line->isClosed = true;
  ring.line->width = 0.03f;
  ring.line->color = Color{1, 1, 1, 0.55f};
  ring.line->SetOrder(orderOnSea);
  ring.caption = GetWorld().Create("Caption", &object).Add<WorldText>();
  ring.caption->SetText(LocalizationManager::T(name));
  ring.caption->SetFontSize(captionSize);
  ring.caption->SetOutline(0.012f, {0, 0, 0, 0.6f});
  ring.caption->SetOrder(orderOnSea);
}

void SeersVisionAbility::SetRange(RangeRing& ring, float range) {
  // Stores the new range and compares the old one, so the points are rebuilt only after a change.
  if (range != std::exchange(ring.range, range)) {
    ring.line->points.clear();
    for (int i = 0; i < pointsOfRing; ++i) {
      // 80 points lie 4.5 degrees apart; the last isn't a repeat of the first, as the closed line
      // joins them.
      const float angle = float(i) * 2 * std::numbers::pi_v<float> / pointsOfRing;
      // Flattened by the ratio of the range test, so the ring is its true edge: a range of 10
      // reaches 10 sideways and 7 up and down.
      ring.line->points.push_back(
          {std::cos(angle) * range, std::sin(angle) * range * RangeHelper::ELLIPSE_Y_RATIO});
    }
  }
  const float scale = LabelScale();
  Object& caption = ring.caption->GetObject();
  caption.SetLocalScale({scale, scale, 1});
  // With a range of 10 and a scale of 1 the caption sits at -7.2, just below the ring. It is
  // placed every frame because the label scale may change without the range.
  caption.SetLocalPosition({0, -range * RangeHelper::ELLIPSE_Y_RATIO - 0.2f * scale});
}
