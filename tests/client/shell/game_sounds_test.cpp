/*
 * Checks that the ambient and repair sounds stay silent until the player is at sea, and that each
 * then obeys its own volume.
 */
#include <gtest/gtest.h>

#include "client/shell/game_keybinds.h"
#include "client/shell/settings_menu.h"
#include "engine/sound/sound_source.h"
#include "engine/world.h"

TEST(GameSounds, FollowTheirOwnVolumesOnceThePlayerIsAtSea) {
  World world({.headless = false});
  WorldScope scope(world);
  auto& sounds = world.Create("Camera").Add<SettingsMenu>();
  // Lists what is playing at the moment, so each check covers both sounds.
  const auto playing = [&] {
    std::string names;
    world.ForEach<SoundSource>([&](SoundSource& source) {
      if (source.IsPlaying()) names += source.sound + " ";
    });
    return names;
  };
  sounds.ApplyAmbientVolume(0.5f);
  sounds.PlayRepairSound();
  EXPECT_EQ(playing(), "") << "on the login screen";

  sounds.StartAmbientAfterLogin();
  EXPECT_EQ(playing(), "det ");
  sounds.PlayRepairSound();
  EXPECT_EQ(playing(), "det repairsoung ");
  sounds.ApplyAmbientVolume(0);
  // Volume 0 silences the ambient sound alone. Raising it later brings the sound back without
  // another StartAmbientAfterLogin.
  EXPECT_EQ(playing(), "repairsoung ");
  sounds.StopRepairSound();
  GameKeybinds::Get().RepairVolume = 0;
  sounds.PlayRepairSound();
  EXPECT_EQ(playing(), "");
  sounds.ApplyAmbientVolume(1);
  EXPECT_EQ(playing(), "det ");
}
