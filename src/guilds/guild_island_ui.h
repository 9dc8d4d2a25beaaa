#pragma once
#include "engine/component.h"

// Shows whose the guild islands are: in a tab of the guilds' window and on the world map.
class GuildIslandUI : public Component {
 public:
  static GuildIslandUI* Instance() { return nullptr; }

  void Build(Object& /*tab*/) {}
  void OnTabOpened() {}
  void OnTabClosed() {}
};
