#pragma once
#include "engine/component.h"

// The players' guilds.
class GuildSystem : public Component {
 public:
  void LoadPlayerGuildTag(int) {}
};
