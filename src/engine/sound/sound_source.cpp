/*
 * Ties one voice of the Mixer to a component: `voice` holds the number of the last sound begun by
 * Play, and 0 means none. Pausing keeps that number so that Play can resume it; Stop gives it up.
 * In a headless world Play and PlayOnce do nothing.
 */
#include "engine/sound/sound_source.h"

#include "engine/fields.h"
#include "engine/sound/mixer.h"
#include "engine/world.h"

static const Registered<SoundSource> registered;

void SoundSource::Fields(FieldVisitor& field) {
  field("sound", sound);
  field("loop", loop);
  field("priority", priority);
  field("volume", volume);
}

void SoundSource::SetVolume(float value) {
  if (volume == value) return;
  volume = value;
  if (voice) Mixer::Get().SetVolume(voice, volume);
}

void SoundSource::Play() {
  if (GetWorld().headless || !IsRunning()) return;
  if (isPaused && voice) {
    Mixer::Get().SetPaused(voice, isPaused = false);
    return;
  }
  Stop();
  voice = Mixer::Get().Play(sound, volume, priority, loop);
}

void SoundSource::Pause() {
  if (!IsPlaying()) return;
  Mixer::Get().SetPaused(voice, isPaused = true);
}

void SoundSource::Stop() {
  if (voice) Mixer::Get().Stop(std::exchange(voice, 0));
  isPaused = false;
}

bool SoundSource::IsPlaying() const { return voice && !isPaused && Mixer::Get().IsPlaying(voice); }

void SoundSource::PlayOnce(const std::string& other, float loudness) {
  if (GetWorld().headless || !IsRunning()) return;
  // The number isn't kept, so Stop and SetVolume no longer reach this sound.
  Mixer::Get().Play(other, volume * loudness, priority, false);
}
