/*
 * Turns the local player's clicks and keys into cannon fire, or passes them on to the harpoons. It
 * keeps two ships apart: the selected one, which the player has picked, and the target, which is
 * under fire; Aim sets both and redraws their rings. Attack checks an order and sets isFiring,
 * after which OnUpdate calls KeepFiring to send the attack commands. OnFired, OnReloading and
 * OnOutOfRange set the timers that KeepFiring waits for.
 */
#include "combat/fire_control.h"

#include <algorithm>

#include "client/hud/ammo_selection_ui.h"
#include "client/hud/reward_notification_ui.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/login_manager.h"
#include "client/view/local_ship_click_input.h"
#include "client/view/mobile_input.h"
#include "client/view/world_input.h"
#include "combat/harpoon_attack_system.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "combat/ship_cannon_indicator.h"
#include "engine/draw/camera.h"
#include "engine/input.h"
#include "engine/text.h"
#include "engine/world.h"
#include "guilds/guild_island_tower.h"
#include "npc/animal_entity.h"
#include "npc/npc_selection_ring.h"
#include "npc/npc_ship.h"
#include "player/player_inventory.h"
#include "world/range_helper.h"
#include "world/ship_identity.h"

static constexpr double doubleClickTime = 0.4, patienceForRange = 2, warningInterval = 1.5;
static constexpr double answerTime = 0.05, rangeRetry = 0.15;
static constexpr double sinkingTime = 2.5;
static constexpr char noCannons[] = "You don't have cannons";

// A ship with neither component counts as sunk.
static bool IsAfloat(const NetIdentity& ship) {
  if (const auto* npc = ship.Get<NpcShip>()) return npc->hp > 0;
  const auto* health = ship.Get<PlayerHealth>();
  return health && health->hp > 0;
}

void FireControl::OnStart() { cannons = Get<NpcClickAttack>(); }

void FireControl::OnUpdate() {
  if (!IsClientReady()) return;
  auto& sign = *Get<ShipCannonIndicator>();
  if (Get<PlayerHealth>()->isDead) return sign.HideCannon();

  const Input& input = Input::Get();
  const bool isControl = input.IsHeld(Key::LeftControl) || input.IsHeld(Key::RightControl);
  if (MobileInput::PointerDown(0) && !isControl && WorldInput::HasPointer()) OnClick();
  if (WorldInput::WentDown(GameKeybinds::Get().Attack)) Attack();
  if (WorldInput::WentDown(GameKeybinds::Get().StopAttack)) Stop();

  // Comes before the firing, so that no command goes out against a wreck.
  ForgetSunkShips();
  // While an order waits for range, each update tests whether the selection can be hit now, and
  // Attack then carries the order out.
  if (isFiring)
    KeepFiring();
  else if (patience.IsRunning() && CanHitNow())
    Attack();
  if (!isFiring) sign.HideCannon();
}

void FireControl::OnClick() {
  const Camera* camera = Camera::Main();
  if (!camera) return;
  const Vec2 place = camera->ScreenToWorld(MobileInput::PointerPosition()).XY();
  NetIdentity* hit = Get<LocalShipClickInput>()->FindTarget(place);
  if (!hit) return;
  if (auto* animal = hit->Get<AnimalEntity>()) {
    auto* harpoons = Get<HarpoonAttackSystem>();
    // Animals are for the harpoons; if those don't take it, the selected ship is dropped.
    if (!harpoons || !harpoons->TrySelectAnimalFromClick(*animal)) Select(nullptr);
  } else if (selected != hit) {
    // The click that selects doesn't count towards a double click: two more within 0.4 seconds
    // start the attack.
    Select(hit);
    doubleClick = {};
  } else if (doubleClick.IsRunning()) {
    Attack();
    doubleClick = {};
  } else {
    doubleClick.Begin(doubleClickTime);
  }
}

// Leaves the target alone, so cannons that are firing go on at the old ship until Attack moves
// them over. An order that waits for range belonged to the old selection and ends here.
void FireControl::Select(NetIdentity* ship) {
  patience.Stop();
  Aim(ship, Target());
  if (auto* harpoons = Get<HarpoonAttackSystem>(); harpoons && ship) harpoons->DeselectOnly();
}

void FireControl::Attack() {
  if (patience.IsRunning() && !CanHitNow()) return;  // the order still stands
  patience.Stop();
  auto* harpoons = Get<HarpoonAttackSystem>();
  // A selected ship comes before an animal, which gets the order only when no ship is selected.
  if (!selected && harpoons && harpoons->SelectedAnimal()) return harpoons->StartHarpoonAttack();
  if (const char* reason = WhyCannonsRest()) return Warn(reason);
  if (!selected) return Warn("Select a target first.");
  if (!IsAfloat(*selected)) return;
  if (const char* reason = WhyNotAt(*selected)) return Warn(reason);
  if (!cannons->Reaches(*selected, Ammo())) {
    // The order waits 2 seconds for the ship to come into reach. If OnUpdate sees it there in
    // time, it calls Attack, which stops this routine before the warning.
    patience = After(patienceForRange, [this] { Warn(outOfRange); });
    return;
  }
  // The same ship needs no new order; with another one selected, the code below moves the fire
  // over to it.
  if (isFiring && target == selected) return;
  if (auto* login = GetWorld().FindFirst<LoginManager>()) login->CancelLogout();
  if (harpoons) harpoons->StopAutoAttackPublic();
  Aim(Selected(), Selected());
  isFiring = true;
}

// Repeats the checks of Attack in each update, since ammunition, cannons and hit points can change
// during a fight.
void FireControl::KeepFiring() {
  if (!target) return StopCannons();
  if (const char* reason = WhyCannonsRest()) {
    StopCannons();
    if (HasAmmo()) Warn(reason);  // the last round ends the attack without a word
    return;
  }
  if (const char* reason = WhyNotAt(*target)) {
    StopCannons();
    return Warn(reason);
  }
  // TryBegin starts its timer when it succeeds, so it is asked only after the reload is over. It
  // spaces the commands by at least 0.05 seconds.
  if (reloading.IsRunning() || !waiting.TryBegin(answerTime)) return;
  // Out of reach by the client's own reckoning ends the attack, whereas OnOutOfRange only delays
  // the next command.
  if (!cannons->Reaches(*target, Ammo())) return StopCannons();
  (target->Get<NpcShip>() ? cannons->CmdAttackNpc : cannons->CmdAttackPlayer)(target, Ammo());
}

void FireControl::Stop() {
  if (isFiring)
    StopCannons();
  else if (auto* harpoons = Get<HarpoonAttackSystem>())
    harpoons->StopAutoAttackPublic();
  patience.Stop();
}

// The ship stays selected, so that Attack can take it up again; ClearTargets drops both.
void FireControl::StopCannons() {
  patience.Stop();
  isFiring = false;
  Aim(Selected(), nullptr);
}

void FireControl::ClearTargets() {
  patience.Stop();
  isFiring = false;
  Aim(nullptr, nullptr);
}

void FireControl::ForgetSunkShips() {
  if (target && !IsAfloat(*target)) {
    // The exchange is true only in the update that ends the firing, so the timer starts once.
    // While it runs, the method returns early and the wreck keeps its ring for 2.5 seconds.
    if (std::exchange(isFiring, false)) sinking.Begin(sinkingTime);
    if (sinking.IsRunning()) return;
    Aim(selected == target ? nullptr : Selected(), nullptr);
  }
  // A player's wreck leaves for another map, and the selection with it.
  if (selected && selected->Get<NpcShip>() && !IsAfloat(*selected)) Select(nullptr);
}

void FireControl::Aim(NetIdentity* nextSelected, NetIdentity* nextTarget) {
  // Taken before the members change, because a ship that loses its ring must be redrawn as well as
  // one that gains it. A ship listed twice is just redrawn twice.
  const Ref<NetIdentity> marked[] = {selected, target, nextSelected, nextTarget};
  selected = nextSelected;
  target = nextTarget;
  for (const auto& ship : marked)
    if (ship) ShowRings(*ship);
}

void FireControl::ShowRings(NetIdentity& ship) const {
  auto& rings = ship.GetObject().GetOrAdd<NpcSelectionRing>();
  if (!rings.selectRingSprite) {  // players' ships come without
    rings.selectRingSprite = Sprites::Load("51_marker3_1");
    rings.attackRingSprite = Sprites::Load("53_marker1_1");
    rings.ForceInit();
  }
  // Both rings go first, then one returns; for a ship that is selected and under fire it is the
  // attack ring.
  rings.HideAll();
  if (target == &ship)
    rings.ShowAttackRing();
  else if (selected == &ship)
    rings.ShowSelectRing();
}

const std::string& FireControl::Ammo() const {
  // Static because the method returns a reference, which must outlive the call.
  static const std::string none;
  const auto* box = Get<AmmoSelectionUI>();
  return box ? box->Chosen() : none;
}

bool FireControl::HasAmmo() const { return Get<PlayerInventory>()->HasAmmo(Ammo()); }

// Null means that nothing keeps the cannons from firing; otherwise it is the text to show.
const char* FireControl::WhyCannonsRest() const {
  const bool isRepair = cannons->IsRepairAmmoSelected();
  if (cannons->CountCannonsFor(Ammo()) == 0) {
    if (isRepair) return "You don't have repair cannons";
    // With no cannon for the chosen ammunition but repair cannons aboard, the warning is about the
    // ammunition instead of missing cannons.
    return cannons->CountCannonsFor(NpcClickAttack::RepairAmmoId) > 0
               ? NpcClickAttack::RepairWrongAmmoWarning
               : noCannons;
  }
  return HasAmmo() ? nullptr : "You don't have cannonballs";
}

// Null means that the chosen ammunition may be used on this ship. Among computer ships, repair is
// for the own guild's tower when it is damaged, and other ammunition for all but that tower.
const char* FireControl::WhyNotAt(const NetIdentity& ship) const {
  const bool isRepair = cannons->IsRepairAmmoSelected();
  if (const auto* npc = ship.Get<NpcShip>()) {
    const auto* tower = ship.Get<GuildIslandTower>();
    // Two empty tags would match, so a tower without an owner is ruled out before the comparison.
    const bool isOwn = tower && !tower->ownerTag->empty() &&
                       EqualsIgnoreCase(tower->ownerTag.Get(), Get<ShipIdentity>()->guildTag);
    if (!isRepair) return isOwn ? NpcClickAttack::GuildTowerAttackWarning : nullptr;
    if (!isOwn) return NpcClickAttack::RepairNpcWarning;
    return npc->hp >= npc->maxHp ? NpcClickAttack::RepairTowerFullWarning : nullptr;
  }
  if (cannons->IsPvpBlockedInPveMap(ship)) return NpcClickAttack::PvpDisabledInPveWarning;
  // Relies on an earlier IsAfloat, which a ship without NpcShip passes only if it has
  // PlayerHealth.
  const auto& health = *ship.Get<PlayerHealth>();
  return isRepair && health.hp >= health.maxHp ? NpcClickAttack::RepairTargetFullWarning : nullptr;
}

bool FireControl::CanHitNow() const {
  // If the cannons could fire at a selected ship, their reach alone decides; the animal counts
  // only when they can't.
  if (selected && IsAfloat(*selected) && !WhyCannonsRest())
    return cannons->Reaches(*selected, Ammo());
  const auto* harpoons = Get<HarpoonAttackSystem>();
  const auto* animal = harpoons ? harpoons->SelectedAnimal() : nullptr;
  return animal && animal->hp > 0 &&
         RangeHelper::IsInEllipseRange(GetObject().Position(), animal->GetObject().Position(),
                                       harpoons->harpoonRange);
}

float FireControl::ReloadLeft() const {
  // The share of the reload still to come: 1.5 seconds left of 6 give 0.25.
  return WhyCannonsRest() ? 0 : std::min(float(reloading.Remaining()) / reloadTime, 1.f);
}

void FireControl::OnFired(float reload) {
  reloadTime = reload;
  reloading.Begin(reload);
}

void FireControl::OnReloading(float remaining) {
  // Keeps the longer time as the whole: with 6 stored and 2 remaining the share is 0.33 and not 1.
  reloadTime = std::max(reloadTime, remaining);
  reloading.Begin(remaining);
}

void FireControl::OnOutOfRange() { waiting.Begin(rangeRetry); }

void FireControl::Warn(const std::string& text) {
  // Warnings that come within 1.5 seconds of the last one shown are dropped, not queued.
  if (!warning.TryBegin(warningInterval)) return;
  const auto& stored = Get<PlayerInventory>()->storageItems.Items();
  // The advice is for players who have such a cannon in storage. It is shown before the reason,
  // which therefore ends up above it.
  if (text == noCannons &&
      std::ranges::any_of(stored, PlayerInventory::IsOffensiveCannon, &InventoryItemData::itemId))
    RewardNotificationUI::ShowLine("Mount them: Ship, Equipment.");
  RewardNotificationUI::ShowLine(text);  // the newest stands on top
}
