/*
 * Lets a key or button through to the game only if nothing else claims it at that moment. Death
 * and an active UIConfigurator block both kinds; the other conditions differ between pointer and
 * keys.
 */
#include "client/view/world_input.h"

#include "client/shell/player_death_ui_manager.h"
#include "client/shell/settings_menu.h"
#include "client/shell/ui_configurator.h"
#include "client/view/mobile_input.h"
#include "client/view/viewport_frame_controller.h"
#include "engine/input.h"
#include "engine/ui/ui.h"

bool WorldInput::HasPointer() {
  return !PlayerDeathUIManager::IsDead() && !UIConfigurator::IsActive() &&
         ViewportFrameController::IsPointerInsideViewport() && !MobileInput::IsPointerOverUI();
}

bool WorldInput::HasKeys() {
  return !PlayerDeathUIManager::IsDead() && !UIConfigurator::IsActive() &&
         !SettingsMenu::IsOpen() && !Ui::Get().IsTyping();
}

static bool MayHave(int key) {
  // Key codes from Mouse0 upwards are treated as mouse buttons, so typing doesn't block them.
  return key >= Key::Mouse0 ? WorldInput::HasPointer() : WorldInput::HasKeys();
}

bool WorldInput::WentDown(int key) { return Input::Get().WentDown(key) && MayHave(key); }
bool WorldInput::IsHeld(int key) { return Input::Get().IsHeld(key) && MayHave(key); }
