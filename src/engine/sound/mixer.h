#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <string>

#include "engine/sound/limiter.h"

struct Mix_Chunk;

// All that the program lets the player hear. The device opens with the first sound, and each sound
// is read from its file when it is first asked for, in the background: it begins as soon as it is
// there. Without a device everything is silent.
class Mixer {
 public:
  static Mixer& Get();  // one for the program
  Mixer();
  ~Mixer();

  // Begins a sound and returns the number of its voice; 0 if it is not heard. Other questions and
  // orders about a voice that has ended mean nothing.
  uint64_t Play(const std::string& sound, float volume, int priority, bool loop);
  void SetVolume(uint64_t voice, float volume);
  void SetPaused(uint64_t voice, bool paused);
  void Stop(uint64_t voice);
  bool IsPlaying(uint64_t voice);

 private:
  struct Recording {
    bool isRead = false;
    Mix_Chunk* samples = nullptr;  // none if the sound is missing
  };
  // Each has the mixing library's channel of the same number.
  struct Voice {
    uint64_t number = 0;  // 0 = none; its last notes may still fade
    const Recording* recording = nullptr;
    float volume = 1;
    int priority = 0;
    bool loops = false, isPaused = false;
  };
  static constexpr int kVoices = 32;

  bool Open();
  const Recording& Ask(const std::string& sound);
  void Begin(Voice& voice);
  bool IsBusy(const Voice& voice) const;
  Voice* Find(uint64_t number);
  Voice* FreeVoice(int priority);

  std::mutex reading;  // the library reads one file at a time
  std::mutex mutex;    // for all below
  std::map<std::string, Recording> recordings;
  Voice voices[kVoices];
  uint64_t lastNumber = 0;
  Limiter limiter;
  enum { Unopened, Opened, Silent } device = Unopened;
};
