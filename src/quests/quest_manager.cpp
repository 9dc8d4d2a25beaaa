#include "quests/quest_manager.h"

static const Registered<QuestManager> registered;
