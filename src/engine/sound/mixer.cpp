/*
 * Plays sounds by number on the mixing library's channels. Play looks up or requests the
 * recording, picks a voice and starts it at once if the samples are there; otherwise the worker
 * that reads them starts the voices still waiting. The public methods and that worker share voices
 * and recordings under `mutex`. All but Play find their voice again by its number, so a voice that
 * was taken over no longer obeys its former owner.
 */
#include "engine/sound/mixer.h"

#include <SDL.h>
#include <SDL_mixer.h>

#include <algorithm>

#include "engine/log.h"
#include "engine/resources.h"
#include "engine/worker_pool.h"

static constexpr int samplesPerSecond = 32000;  // as the sound files have them
static constexpr int fadeOut = 30;              // milliseconds; a sound cut off at once would click

Mixer& Mixer::Get() {
  static Mixer mixer;
  return mixer;
}

Mixer::Mixer() { Workers(); }  // outlives this, because it is there before

Mixer::~Mixer() {
  // A read still running writes to recordings and voices, so it has to end before they go.
  Workers().Drain();
  if (device != Opened) return;
  // The device closes first because its channels may still play the samples freed below.
  Mix_CloseAudio();
  for (auto& [sound, recording] : recordings) Mix_FreeChunk(recording.samples);
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

// Samples are fractions: their sum may exceed 1 until the limiter has seen it.
bool Mixer::Open() {
  if (device != Unopened) return device == Opened;
  // Set before the attempt, so that a failure is final and not tried again with the next sound.
  device = Silent;
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0 ||
      Mix_OpenAudioDevice(samplesPerSecond, AUDIO_F32SYS, 2, 4 * Limiter::kBlock, nullptr, 0) !=
          0) {
    LogWarning("There is no sound: ", SDL_GetError());
    return false;
  }
  Mix_AllocateChannels(kVoices);
  Mix_SetPostMix(
      [](void* limiter, Uint8* mix, int size) {
        constexpr int block = Limiter::kBlock * 2;
        auto* samples = reinterpret_cast<float*>(mix);
        for (int left = size / int(sizeof(float)); left >= block; left -= block, samples += block)
          static_cast<Limiter*>(limiter)->Process(std::span<float, block>(samples, block));
      },
      &limiter);
  device = Opened;
  return true;
}

const Mixer::Recording& Mixer::Ask(const std::string& sound) {
  auto [found, isNew] = recordings.try_emplace(sound);
  Recording& recording = found->second;
  if (!isNew) return recording;
  const std::string file = FindResource(ResourceKind::Sound, sound);
  recording.isRead = file.empty();
  if (recording.isRead) return recording;
  // Play holds `mutex` here, so the worker can't finish before the voice is filled in. The
  // reference stays good because a map doesn't move its entries.
  Workers().Run([this, file, &recording] {
    std::lock_guard oneByOne(reading);
    Mix_Chunk* samples = Mix_LoadWAV(file.c_str());
    SDL_TLSCleanup();  // SDL would keep an error's text for this thread, which it didn't start
    std::lock_guard lock(mutex);
    recording = {true, samples};
    // Voices stopped meanwhile have the number 0, and those given to another sound point to
    // another recording; neither may start.
    for (Voice& voice : voices)
      if (voice.number && voice.recording == &recording) Begin(voice);
  });
  return recording;
}

void Mixer::Begin(Voice& voice) {
  const int channel = int(&voice - voices);
  if (!voice.recording->samples) {
    voice.number = 0;
    return;
  }
  Mix_Volume(channel, int(voice.volume * MIX_MAX_VOLUME));
  Mix_PlayChannel(channel, voice.recording->samples, voice.loops ? -1 : 0);
  // A pause ordered during the reading is made good here, after the start, since a channel starts
  // unpaused.
  if (voice.isPaused) Mix_Pause(channel);
}

bool Mixer::IsBusy(const Voice& voice) const {
  return (voice.number && !voice.recording->isRead) || Mix_Playing(int(&voice - voices));
}

// One that is silent, else the least important one, of equals the oldest.
Mixer::Voice* Mixer::FreeVoice(int priority) {
  Voice* least = nullptr;
  for (Voice& voice : voices) {
    if (!IsBusy(voice)) return &voice;
    // With priorities 128 and 200 the voice of 200 gives way; between two of 200 numbered 5 and 9,
    // it is 5.
    if (!least ||
        std::pair(voice.priority, least->number) > std::pair(least->priority, voice.number))
      least = &voice;
  }
  // An equal priority is enough to take the voice over; a request of 200 against 128 gets none.
  return least->priority >= priority ? least : nullptr;
}

uint64_t Mixer::Play(const std::string& sound, float volume, int priority, bool loop) {
  std::lock_guard lock(mutex);
  if (!Open()) return 0;
  const Recording& recording = Ask(sound);
  if (recording.isRead && !recording.samples) return 0;
  Voice* voice = FreeVoice(priority);
  if (!voice) return 0;
  *voice = {++lastNumber, &recording, std::clamp(volume, 0.f, 1.f), priority, loop};
  if (recording.isRead) Begin(*voice);
  return voice->number;
}

Mixer::Voice* Mixer::Find(uint64_t number) {
  auto* voice = std::ranges::find(voices, number, &Voice::number);
  return voice != std::end(voices) && IsBusy(*voice) ? voice : nullptr;
}

void Mixer::SetVolume(uint64_t number, float volume) {
  std::lock_guard lock(mutex);
  Voice* voice = Find(number);
  if (!voice) return;
  voice->volume = std::clamp(volume, 0.f, 1.f);
  Mix_Volume(int(voice - voices), int(voice->volume * MIX_MAX_VOLUME));
}

void Mixer::SetPaused(uint64_t number, bool paused) {
  std::lock_guard lock(mutex);
  Voice* voice = Find(number);
  if (!voice) return;
  voice->isPaused = paused;
  paused ? Mix_Pause(int(voice - voices)) : Mix_Resume(int(voice - voices));
}

void Mixer::Stop(uint64_t number) {
  std::lock_guard lock(mutex);
  Voice* voice = Find(number);
  if (!voice) return;
  voice->number = 0;
  const int channel = int(voice - voices);
  if (voice->isPaused)
    Mix_HaltChannel(channel);  // a paused one would never come to the end of its fading
  else
    Mix_FadeOutChannel(channel, fadeOut);
}

bool Mixer::IsPlaying(uint64_t number) {
  std::lock_guard lock(mutex);
  return Find(number);
}
