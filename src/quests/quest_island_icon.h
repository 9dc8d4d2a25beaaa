#pragma once
#include "engine/component.h"

// The hut of a quest giver on the shore of an island.
class QuestIslandIcon : public Component {
 public:
  std::string mapId = "1-1";
  float activationDistance = 4;  // within which a player may talk to the giver

  bool TryHandleClickFromWorldInput() { return true; }  // as if the hut itself were clicked

  void Fields(FieldVisitor& field) override;
};
