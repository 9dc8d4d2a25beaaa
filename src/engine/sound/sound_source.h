#pragma once
#include <string>

#include "engine/component.h"

// Makes a sound, heard alike wherever its object stands. Sounds are resources by their paths; a
// missing one is silence, and so is every headless world.
class SoundSource : public Component {
 public:
  std::string sound;
  bool loop = false;
  int priority = 128;  // 0 goes first; with too many sounds at once, the highest number gives way

  float Volume() const { return volume; }
  void SetVolume(float value);  // 0 to 1

  void Play();  // from its beginning, or on from where it was paused
  void Pause();
  void Stop();
  bool IsPlaying() const;

  // Beside all that plays already. It is heard to its end, whatever becomes of this source.
  void PlayOnce(const std::string& other, float loudness = 1);

  void OnDisable() override { Stop(); }
  void Fields(FieldVisitor& field) override;

 private:
  float volume = 1;
  uint64_t voice = 0;
  bool isPaused = false;
};
