#pragma once
#include <string>

#include "engine/component.h"

class QuestManager;

// The dialog in which a captain offers a quest and takes it back.
class QuestNpcUI : public Component {
 public:
  static QuestNpcUI* CreateInstance() { return nullptr; }  // the scene's; none without one
  static bool IsPointerInsideOpenPanel() { return false; }

  void ShowQuest(QuestManager&, int /*questIndex*/, const std::string& /*mapId*/) {}
  void HideQuest() {}
  bool IsVisibleForMap(const std::string& /*mapId*/) const { return false; }
};
