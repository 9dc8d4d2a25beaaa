#pragma once
#include "engine/component.h"

class SoundSource;

// Applies the player's settings, and knows the settings window.
class SettingsMenu : public Component {
 public:
  static bool IsOpen() { return false; }
  static bool IsMouseOverSettingsWindow() { return false; }  // and it is open

  void StartAmbientAfterLogin();  // no sound is heard before
  void ApplyAmbientVolume(float volume);
  void PlayCannonShot();
  void PlayRepairSound();  // until it is stopped
  void StopRepairSound();

  void ForceApplyAllSettings() {}
  void ResetDefaultsPublic() {}  // all of them, or those of a page
  void ResetGeneralDefaultsPublic() {}
  void ResetControlsDefaultsPublic() {}
  void ResetSoundDefaultsPublic() {}
  void ResetGraphicsDefaultsPublic() {}

  float CurrentFPS() const { return 0; }
  float CurrentMS() const { return 0; }  // that a frame takes

  void OnCreate() override;

 private:
  Ref<SoundSource> sea, cannons, repair;
  bool isInWorld = false;
};
