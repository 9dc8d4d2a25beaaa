#include "quests/quest_island_icon.h"

#include "engine/fields.h"

static const Registered<QuestIslandIcon> registered;

void QuestIslandIcon::Fields(FieldVisitor& field) {
  field("mapId", mapId);
  field("activationDistance", activationDistance);
}
