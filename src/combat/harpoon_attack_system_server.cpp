/*
 * Decides on the server whether a harpoon is thrown and which one the player has chosen.
 * AttackAnimal checks everything before it takes a harpoon, then starts the reload, answers the
 * owner, does the damage and shows the throw to observers. Reaches also serves the client, so both
 * sides measure range alike.
 */
#include <algorithm>

#include "combat/harpoon_attack_system.h"
#include "combat/npc_click_attack.h"
#include "combat/player_health.h"
#include "engine/fields.h"
#include "engine/world.h"
#include "market/harpoon_type_def.h"
#include "npc/animal_entity.h"
#include "player/player_inventory.h"
#include "world/map_zone_manager.h"
#include "world/range_helper.h"

static const Registered<HarpoonAttackSystem> registered;

static constexpr double pauseBetweenChoices = 0.25;

void HarpoonAttackSystem::Fields(FieldVisitor& field) { field("harpoonReload", harpoonReload); }

bool HarpoonAttackSystem::Reaches(const AnimalEntity& animal) const {
  return RangeHelper::IsInEllipseRange(GetObject().Position(), animal.GetObject().Position(),
                                       harpoonRange);
}

void HarpoonAttackSystem::AttackAnimal(Connection& player, Ref<NetIdentity> identity,
                                       std::string harpoonId) {
  auto* animal = identity ? identity->Get<AnimalEntity>() : nullptr;
  const std::string& mapId = Get<MapZoneManager>()->currentMapId;
  const auto* harpoon = HarpoonTypeDef::Find(harpoonId);
  // These cases get no answer; the client just asks again after its wait. Reloading and range are
  // answered, as they change how long it waits.
  if (!animal || animal->isDead || Get<PlayerHealth>()->isDead || mapId.empty() ||
      mapId != animal->mapId.Get() || !harpoon)
    return;
  if (reloading.IsRunning())
    return TargetServerAttackCooldownRemaining(float(reloading.Remaining()));
  if (!Reaches(*animal)) return TargetServerAttackOutOfRange();
  // The last check, because it uses up the harpoon: a throw refused earlier costs nothing.
  if (Get<PlayerInventory>()->ConsumeHarpoon(harpoonId, 1) == 0) return;

  reloading.Begin(harpoonReload);
  TargetServerAttackAccepted();
  Get<NpcClickAttack>()->lastCombatTime = GetWorld().time;
  // Taken before TakeDamage lowers hp. A harpoon of 50 against 30 hp is shown as 30, though
  // TakeDamage gets the full 50.
  const int damage = std::min(harpoon->damage, +animal->hp);
  animal->TakeDamage(harpoon->damage, player);
  RpcShowHarpoon(GetObject().Position(), identity, damage);
}

void HarpoonAttackSystem::ChangeSelectedHarpoon(std::string harpoonId) {
  // A refused choice starts the pause as well, and a choice that comes during it is dropped.
  if (!changing.TryBegin(pauseBetweenChoices)) return;
  const bool isOwned =
      HarpoonTypeDef::Find(harpoonId) && Get<PlayerInventory>()->HasHarpoon(harpoonId);
  // An empty id is allowed and clears the choice.
  if ((!harpoonId.empty() && !isOwned) || savedHarpoonId == harpoonId) return;
  savedHarpoonId = harpoonId;
  TargetShowEquipmentChangeCharge();
  MarkDirty(GetObject());
}
