/*
 * Keeps one own target and up to six others who act on the own ship, each with a countdown that
 * every new action renews. OnUpdate runs the countdowns, renews the target from the attacks in
 * progress, drops those who have left and hands the rest to the frames. The rings of computer
 * ships are switched along with the list, in Add and HasLeft.
 */
#include "client/hud/combat_target_ui.h"

#include <algorithm>
#include <cmath>

#include "client/shell/ui_configurator.h"
#include "combat/harpoon_attack_system.h"
#include "combat/npc_click_attack.h"
#include "engine/draw/curve.h"
#include "engine/text.h"
#include "engine/world.h"
#include "net/net_client.h"
#include "npc/animal_entity.h"
#include "npc/npc_selection_ring.h"
#include "npc/npc_ship.h"

static const Registered<CombatTargetUI> registered;

// Swings t between 0 and 1 about once a second, from the dark to the bright shade.
static Color Pulse(double time, bool mends) {
  const float t = 0.5f + 0.5f * float(std::sin(6 * time));
  return mends ? Lerp(Color{0.05f, 0.55f, 0.2f, 1}, Color{0.2f, 1, 0.45f, 1}, t)
               : Lerp(Color{0.6f, 0, 0, 1}, Color{1, 0.15f, 0.1f, 1}, t);
}

void CombatTargetUI::OnStart() {
  targetFrame.Bind(GetWorld().FindAny("igjuaj"));
  // The rows are named megjuan, megjuan1 and so on up to megjuan5.
  for (int i = 0; TargetFrame & row : rows) {
    row.Bind(GetWorld().FindAny(i == 0 ? "megjuan" : Concat("megjuan", i)));
    ++i;
  }
}

void CombatTargetUI::OnDestroy() {
  targetFrame.Show(nullptr);
  for (TargetFrame& row : rows) row.Show(nullptr);
}

void CombatTargetUI::OnUpdate() {
  if (UIConfigurator::IsActive()) return;
  const double time = GetWorld().time;
  // Nobody has left whose shots can't be heard.
  const bool isCutOff = NetClient::Current().SecondsOfSilence() > 1;
  // Zero stops all countdowns during a silence of over a second.
  const float seconds = isCutOff ? 0 : float(GetWorld().deltaTime);

  // Counted down before FollowOwnAttack, which replaces the target with a fresh 6.2 seconds as
  // long as an attack goes on.
  target.secondsLeft -= seconds;
  FollowOwnAttack();
  const Color mending = Pulse(time, true);
  targetFrame.Show(target.secondsLeft > 0 ? target.who.Get() : nullptr,
                   target.mends ? &mending : nullptr);

  for (Opponent& one : others) one.secondsLeft -= seconds;
  // The test has an effect too: HasLeft takes the ring off each ship it reports as gone.
  std::erase_if(others, [this](const Opponent& one) { return HasLeft(one); });
  for (size_t i = 0; i < std::size(rows); ++i) {
    // Rows beyond the list get an empty opponent, and so are shown with nobody.
    const Opponent one = i < others.size() ? others[i] : Opponent();
    const Color color = Pulse(time, one.mends);
    rows[i].Show(one.who.Get(), &color);
  }
}

// Later assignments win: a player goes before a computer ship, and an animal under harpoon attack
// before both. Dead ships and animals don't renew the target, so it runs out.
void CombatTargetUI::FollowOwnAttack() {
  const auto* cannons = Get<NpcClickAttack>();
  if (cannons && cannons->IsAutoAttacking()) {
    const NpcShip* ship = cannons->AttackingNpc();
    if (ship && ship->hp > 0) target = {ship->Identity()};
    if (NetIdentity* player = cannons->AttackingPlayer())
      target = {player, cannons->IsRepairAmmoSelected()};
  }
  const auto* harpoons = Get<HarpoonAttackSystem>();
  if (!harpoons || !harpoons->IsAutoAttacking()) return;
  const AnimalEntity* animal = harpoons->AttackingAnimal();
  if (animal && animal->hp > 0) target = {animal->Identity()};
}

void CombatTargetUI::OnBeingAttackedBy(NpcShip& ship) {
  if (ship.hp <= 0) return;
  // Slow shooters must not drop out between two shots: a cooldown of 8 seconds gives 9.5, while
  // one of 3 gives 4.5 and is raised to the usual 6.2.
  const float untilNextShot = ship.npcAttackCooldown + 1.5f;
  Add({ship.Identity(), false, std::max(Opponent().secondsLeft, untilNextShot)});
}

// Somebody known is renewed in place, so his row doesn't jump. When all six rows are taken, the
// first in the list gives way and loses his ring.
void CombatTargetUI::Add(const Opponent& next) {
  const auto known = std::ranges::find(others, next.who, &Opponent::who);
  if (known != others.end()) {
    *known = next;
  } else {
    if (others.size() == std::size(rows)) {
      ShowRing(others.front(), false);
      others.erase(others.begin());
    }
    others.push_back(next);
  }
  ShowRing(next, true);
}

// Gone means that the object or its health bar no longer exists, that no hit points are left, or
// that the time is up.
bool CombatTargetUI::HasLeft(const Opponent& one) const {
  const auto* health = one.who ? one.who->Get<WorldHealthBar>() : nullptr;
  if (health && health->ReadHitPoints().now > 0 && one.secondsLeft > 0) return false;
  ShowRing(one, false);
  return true;
}

// Only computer ships: a player's rings tell what the own ship does.
void CombatTargetUI::ShowRing(const Opponent& one, bool isAttacking) const {
  const auto* ship = one.who ? one.who->Get<NpcShip>() : nullptr;
  auto* rings = ship ? ship->Get<NpcSelectionRing>() : nullptr;
  if (!rings) return;
  const auto* cannons = Get<NpcClickAttack>();
  // An attacker's ring takes the place of the selection ring. Afterwards it stays if the own
  // cannons are attacking that very ship; otherwise it goes, and a ship that is still selected
  // gets its selection ring back.
  if (isAttacking) {
    rings->HideSelectRing();
    rings->ShowAttackRing();
  } else if (!cannons || !cannons->IsAutoAttacking() || cannons->AttackingNpc() != ship) {
    rings->HideAttackRing();
    if (cannons && cannons->SelectedNpc() == ship) rings->ShowSelectRing();
  }
}
