/*
 * Passes static calls on to the first UIConfigurator of the current world and arranges its HUD
 * groups in each late update. Without a configurator, IsActive gives false and the other static
 * calls do nothing.
 */
#include "client/shell/ui_configurator.h"

#include "client/kit/window.h"
#include "engine/fields.h"
#include "engine/world.h"

static const Registered<UIConfigurator> registered;

static UIConfigurator* Current() { return World::Current().FindFirst<UIConfigurator>(); }

void UIConfigurator::Fields(FieldVisitor& field) {
  field("groups", groups);
  field("editor", editor);
}

// The editor is used unchecked here and in Open, so a scene that has a configurator must also set
// its editor field.
bool UIConfigurator::IsActive() {
  const UIConfigurator* configurator = Current();
  return configurator && configurator->editor->IsOpen();
}

void UIConfigurator::Open() {
  if (UIConfigurator* configurator = Current()) configurator->editor->Open();
}

void UIConfigurator::ApplySavedPositions() {
  if (UIConfigurator* configurator = Current())
    for (HudGroup& group : configurator->groups) group.Load();
}

void UIConfigurator::ResetAllSavedPositions() {
  if (UIConfigurator* configurator = Current())
    for (HudGroup& group : configurator->groups) group.Reset();
}

void UIConfigurator::OnLateUpdate() {
  for (HudGroup& group : groups) group.Arrange();
}
