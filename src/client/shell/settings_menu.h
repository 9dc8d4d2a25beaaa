#pragma once
#include "engine/component.h"

class SoundSource;

// Puts the player's settings into force, and restores the usual ones. It owns the sounds that
// follow them.
class SettingsMenu : public Component {
 public:
  static bool IsOpen();                     // the settings window
  static bool IsMouseOverSettingsWindow();  // and it is open

  void StartAmbientAfterLogin();  // no sound is heard before
  void ApplyAmbientVolume(float volume);
  void SetVolumes();  // of what is heard now; starts and ends nothing
  void PlayCannonShot();
  void PlayRepairSound();  // until it is stopped
  void StopRepairSound();

  void ForceApplyAllSettings();
  static void ApplyScreenSettings();  // those for the eye

  void ResetDefaultsPublic();  // all of them, or those of a page
  void ResetGeneralDefaultsPublic();
  void ResetControlsDefaultsPublic();
  void ResetSoundDefaultsPublic();
  void ResetGraphicsDefaultsPublic();

  float CurrentFPS() const { return frameSeconds > 0 ? 1 / frameSeconds : 0; }
  float CurrentMS() const { return 1000 * frameSeconds; }  // that a frame takes

  void OnCreate() override;
  void OnStart() override { ForceApplyAllSettings(); }
  void OnUpdate() override;

 private:
  Ref<SoundSource> sea, cannons, repair;
  bool isInWorld = false;

  int frames = 0;      // that are being measured,
  double seconds = 0;  // and how long they have taken
  float frameSeconds = 0;
};
