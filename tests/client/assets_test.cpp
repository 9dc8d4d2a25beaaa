#include <gtest/gtest.h>

#include <filesystem>

#include "engine/log.h"
#include "engine/resources.h"
#include "engine/world.h"

// Scenes and templates that a player's program only warns of are faults here.
TEST(Assets, EveryFieldOfScenesAndTemplatesIsKnown) {
  LogCapture log;
  for (const char* role : {"server", "client"}) {
    World world({.headless = role == std::string("server")});
    WorldScope scope(world);
    world.LoadScenes({"world", role});
    // Those in folders are parts of the scenes.
    for (auto& file : std::filesystem::directory_iterator(AssetsFolder() + "/templates"))
      if (file.path().extension() == ".json") {
        EXPECT_TRUE(world.Template(file.path().stem()));
      }
  }
  for (auto& line : log.Lines())
    EXPECT_EQ(line.text.find("unknown field"), std::string::npos) << line.text;
}
