#pragma once
#include "engine/component.h"

// The guilds' window.
class GuildUI : public Component {
 public:
  static int CachedMyRole() { return 0; }  // as in protocol/guild_messages.h
};
