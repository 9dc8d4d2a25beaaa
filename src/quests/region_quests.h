#pragma once
#include <vector>

#include "quests/quest_table.h"

// The quests of levels 2 to 10, each level in the region of the same number. What they ask for and
// give grows with the level; the pirates, the captains and their stories differ.
std::vector<QuestLevelData> RegionQuests();
