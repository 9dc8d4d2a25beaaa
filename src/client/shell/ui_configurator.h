#pragma once
#include "client/shell/hud_group.h"
#include "engine/component.h"

class Window;

// How the player has arranged his HUD, and the on-screen editor in which he does so.
class UIConfigurator : public Component {
 public:
  static bool IsActive();  // it is open
  static void Open();
  static void ApplySavedPositions();
  static void ResetAllSavedPositions();

  std::vector<HudGroup> groups;

  void Fields(FieldVisitor& field) override;
  void OnLateUpdate() override;

 private:
  Ref<Window> editor;
};
