#pragma once
#include "net/synced.h"

// A player's quests and level.
class QuestManager : public NetComponent {
 public:
  Synced<int> playerLevel{this, 1};
};
