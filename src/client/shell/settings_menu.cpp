/*
 * Applies the stored settings to the screen and the sounds, puts groups of them back to their
 * defaults, and measures the frame time. The reset methods go through Restore, which copies and
 * saves, and then apply what would not take effect by itself. OnUpdate feeds CurrentFPS and
 * CurrentMS with an average, so they read 0 until the first measurement is complete.
 */
#include "client/shell/settings_menu.h"

#include "client/shell/game_keybinds.h"
#include "client/shell/settings_canvas_ui.h"
#include "client/shell/ui_configurator.h"
#include "client/shell/ui_scale_manager.h"
#include "client/view/viewport_frame_controller.h"
#include "engine/object.h"
#include "engine/world.h"

static constexpr double measuredSeconds = 0.5;

bool SettingsMenu::IsOpen() {
  const auto* window = SettingsCanvasUI::Instance();
  return window && window->IsOpen();
}

bool SettingsMenu::IsMouseOverSettingsWindow() {
  const auto* window = SettingsCanvasUI::Instance();
  return window && window->IsMouseOver();
}

void SettingsMenu::OnUpdate() {
  ++frames;
  seconds += GetWorld().deltaTime;
  // An average over at least half a second keeps the display steady: 30 frames in 0.5 s give
  // 0.0167 s a frame, or 60 FPS. The division is sound for a single long frame too, as frames is
  // at least 1 here.
  if (seconds < measuredSeconds) return;
  frameSeconds = float(seconds / frames);
  frames = 0;
  seconds = 0;
}

void SettingsMenu::ForceApplyAllSettings() {
  // Runs at the start, before the login, when this sets the volume but doesn't start the sea. The
  // cannons and the repair sound take their volumes when they are played.
  ApplyAmbientVolume(GameKeybinds::Get().AmbientVolume);
  ApplyScreenSettings();
}

void SettingsMenu::ApplyScreenSettings() {
  GameKeybinds::Get().ApplyWindowMode();
  GameKeybinds::Get().ApplyFrameRate();
  // There may be no viewport controller yet; the other settings are applied all the same.
  if (auto* view = ViewportFrameController::Instance()) view->Apply();
  UIScaleManager::ApplyScale();
}

static void Restore(auto... settings) {
  // The defaults are what a newly made GameKeybinds holds, so they are changed there and not here.
  // Settings that aren't named in the call keep their values.
  const GameKeybinds usual;
  GameKeybinds& current = GameKeybinds::Get();
  ((current.*settings = usual.*settings), ...);
  current.Save();
}

void SettingsMenu::ResetGeneralDefaultsPublic() {
  using Keys = GameKeybinds;
  Restore(&Keys::FreeCamSpeed, &Keys::RepairEffectEnabled, &Keys::CannonFireEffectEnabled,
          &Keys::FogEffectEnabled, &Keys::BorderScrollEnabled, &Keys::BorderScrollSpeed,
          &Keys::BorderScrollThickness, &Keys::UIScale);
  UIConfigurator::ResetAllSavedPositions();
  ApplyScreenSettings();
}

// These are the same eleven actions that SettingsCanvasUI::OfferKeys shows. One that is added
// there has to be added here, or the reset passes over it.
void SettingsMenu::ResetControlsDefaultsPublic() {
  using Keys = GameKeybinds;
  Restore(&Keys::MoveUp, &Keys::MoveDown, &Keys::MoveLeft, &Keys::MoveRight, &Keys::Focus,
          &Keys::Attack, &Keys::StopAttack, &Keys::Repair, &Keys::Capture, &Keys::MapJump,
          &Keys::ForceMove);
}

// A sea that was muted stays so until the player moves its slider.
void SettingsMenu::ResetSoundDefaultsPublic() {
  using Keys = GameKeybinds;
  Restore(&Keys::AmbientVolume, &Keys::CannonVolume, &Keys::RepairVolume);
  SetVolumes();
}

void SettingsMenu::ResetGraphicsDefaultsPublic() {
  using Keys = GameKeybinds;
  Restore(&Keys::Fullscreen, &Keys::FPSCap, &Keys::ViewportSize);
  ApplyScreenSettings();
}

void SettingsMenu::ResetDefaultsPublic() {
  // Each of the four saves on its own, so they can be called alone and in another order.
  ResetGeneralDefaultsPublic();
  ResetControlsDefaultsPublic();
  ResetSoundDefaultsPublic();
  ResetGraphicsDefaultsPublic();
}
