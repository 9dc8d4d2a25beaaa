#include "npc/npc_name_display.h"

#include "client/view/label_scale.h"
#include "engine/draw/world_text.h"
#include "engine/fields.h"
#include "engine/text.h"
#include "engine/world.h"
#include "guilds/guild_island_tower.h"
#include "npc/animal_entity.h"
#include "npc/npc_ship.h"

static const Registered<NpcNameDisplay> registered;

static constexpr float fontSize = 2.2f;
static constexpr Color nameColor{0.56f, 0.72f, 0.84f, 1};

void NpcNameDisplay::Fields(FieldVisitor& field) { field("nameOffset", nameOffset); }

void NpcNameDisplay::OnCreate() {
  if (GetWorld().headless) return SetEnabled(false);
  name = AddLabel(GetObject(), "NpcNameLabel", fontSize, 100);
  TextStyle style = name->Style();
  style.bold = true;  // or the pale letters get lost on bright water
  name->SetStyle(style);
  name->SetTint(nameColor);
}

void NpcNameDisplay::OnUpdate() {
  const auto show = [this](const auto& creature, const std::string& called) {
    name->SetEnabled(isVisible && creature.hp > 0 && !creature.isDead);
    if (shownName == called) return;
    shownName = called;
    name->SetText(Nfkc(called));
  };
  const auto* ship = Get<NpcShip>();
  if (const auto* tower = Get<GuildIslandTower>())
    show(*ship, Concat('T', tower->slot + 1));  // they stand closer than their names are wide
  else if (ship)
    show(*ship, ship->npcName);
  else if (const auto* animal = Get<AnimalEntity>())
    show(*animal, animal->animalName);
}

void NpcNameDisplay::OnLateUpdate() {
  const float now = LabelScale();
  if (now == scale) return;
  scale = now;
  PlaceLabel(name->GetObject(), nameOffset, scale);
}
