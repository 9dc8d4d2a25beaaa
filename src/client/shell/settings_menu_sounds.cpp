/*
 * Plays the sea, the cannon shots and the repair sound at the volumes the player has set. OnCreate
 * makes one source for each, which the other methods need. Nothing is started until
 * StartAmbientAfterLogin has set isInWorld.
 */
#include "client/shell/game_keybinds.h"
#include "client/shell/settings_menu.h"
#include "engine/sound/sound_source.h"
#include "engine/world.h"

// The sounds that follow the player's settings.

static Ref<SoundSource> AddSource(Object& object, const char* sound, int priority, bool isLoop) {
  auto& source = object.Add<SoundSource>();
  source.sound = sound;
  source.priority = priority;
  source.loop = isLoop;
  return source;
}

void SettingsMenu::OnCreate() {
  sea = AddSource(GetObject(), "det", 0, true);
  // The shots are named one by one in PlayCannonShot; the other two sources loop a fixed sound.
  cannons = AddSource(GetObject(), "", 32, false);
  repair = AddSource(GetObject(), "repairsoung", 64, true);
}

void SettingsMenu::StartAmbientAfterLogin() {
  // Has to be set first, or ApplyAmbientVolume would not start the sea.
  isInWorld = true;
  ApplyAmbientVolume(GameKeybinds::Get().AmbientVolume);
}

void SettingsMenu::ApplyAmbientVolume(float volume) {
  sea->SetVolume(volume);
  // A volume of 0 pauses the sea, and a later one above 0 plays it again. The test of IsPlaying
  // matters because a moving slider calls this many times.
  if (volume <= 0)
    sea->Pause();
  else if (isInWorld && !sea->IsPlaying())
    sea->Play();
}

void SettingsMenu::SetVolumes() {
  sea->SetVolume(GameKeybinds::Get().AmbientVolume);
  repair->SetVolume(GameKeybinds::Get().RepairVolume);
}

void SettingsMenu::PlayCannonShot() {
  const float volume = GameKeybinds::Get().CannonVolume;
  if (!isInWorld || volume <= 0) return;
  // One and the same shot again and again would tire the ear.
  static constexpr const char* shots[] = {"cannonshot", "cannonshot2", "cannonshot3"};
  cannons->SetVolume(volume);
  // The bound passed is 3, one past the last index, so Int has to leave it out.
  cannons->PlayOnce(shots[GetWorld().random.Int(0, int(std::size(shots)))], volume);
}

void SettingsMenu::PlayRepairSound() {
  const float volume = GameKeybinds::Get().RepairVolume;
  if (!isInWorld || volume <= 0) return;
  repair->SetVolume(volume);
  // A repeated call renews the volume but lets the running loop go on.
  if (!repair->IsPlaying()) repair->Play();
}

void SettingsMenu::StopRepairSound() { repair->Stop(); }
