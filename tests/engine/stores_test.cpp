/*
 * Tests the parts that deal with the system: settings on disk, resource lookup, the keyring,
 * reading lines from a pipe and process figures. The Stores fixture gives the file tests a new
 * folder each and removes it afterwards. The others need no files, but two of them measure time,
 * since the code must not hang when the other side is silent or absent.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "engine/clock.h"
#include "engine/credentials.h"
#include "engine/key_value_store.h"
#include "engine/log.h"
#include "engine/process.h"
#include "engine/resources.h"
#include "engine/worker_pool.h"

namespace fs = std::filesystem;

// An empty folder that is gone after the test.
class Stores : public testing::Test {
 protected:
  Stores() {
    // mkdtemp writes the final name over the six X, so this must be an array of our own and not a
    // pointer to a literal.
    char name[] = "/tmp/tidewake-test-XXXXXX";
    folder = mkdtemp(name);
  }
  ~Stores() override { fs::remove_all(folder); }

  void Put(const std::string& file, std::string_view text) {
    fs::create_directories((folder / file).parent_path());
    std::ofstream(folder / file) << text;
  }

  fs::path folder;
};

// Save alone only asks for the file to be written; here Flush writes it. The second store reads
// that file, so it shows what was really kept.
TEST_F(Stores, SettingsComeBackWithTheirTypes) {
  std::string file = folder / "settings.json";
  {
    KeyValueStore store(file);
    store.SetInt("count", -3);
    store.SetFloat("scale", 2);  // a whole number must stay a float
    store.SetString("name", "Ë\"\n\xFF");
    store.SetInt("gone", 1);
    store.Delete("gone");
    store.Save();
    EXPECT_FALSE(fs::exists(file));  // not before the end of the frame
    store.Flush();
    store.SetInt("forgotten", 1);  // never saved
  }
  KeyValueStore store(file);
  EXPECT_EQ(store.GetInt("count"), -3);
  EXPECT_EQ(store.GetFloat("scale"), 2);
  // The value was stored as a float, so asking for an int gives the fallback 9 and not 2.
  EXPECT_EQ(store.GetInt("scale", 9), 9);
  // The byte FF is not valid UTF-8 and comes back as the replacement character, while the quote
  // and the line break survive.
  EXPECT_EQ(store.GetString("name"), "Ë\"\n\uFFFD");
  EXPECT_FALSE(store.Has("gone"));
  EXPECT_FALSE(store.Has("forgotten"));
  EXPECT_EQ(store.GetString("gone", "none"), "none");
}

// The JSON lacks its closing brace. The store then starts without values and logs the file's name
// instead of throwing.
TEST_F(Stores, BrokenSettingsCountAsNone) {
  Put("settings.json", "{\"count\": 1");
  LogCapture log;
  KeyValueStore store(folder / "settings.json");
  EXPECT_FALSE(store.Has("count"));
  EXPECT_TRUE(log.Contains("settings.json"));
}

TEST_F(Stores, ResourcesStayInTheirFolder) {
  std::string before = AssetsFolder();
  SetAssetsFolder(folder);
  Put("secret.txt", "no");
  Put("templates/Ship.json", "{}");
  for (auto* name : {"10", "9", "splash2", "note"})
    Put(Concat("resources/Blood/", name, ".png"), "");
  Put("resources/Blood/1.txt", "text");

  EXPECT_EQ(ReadResource(ResourceKind::Text, "Blood/1"), "text");
  EXPECT_EQ(ReadResource(ResourceKind::Picture, "Blood/1"), std::nullopt);
  EXPECT_NE(FindResource(ResourceKind::Template, "Ship"), "");
  // Names come without their extension, and the text file is left out. Numbers stand behind words
  // and are sorted by value, so 9 comes before 10.
  EXPECT_EQ(ListResources(ResourceKind::Picture, "Blood/"),
            (std::vector<std::string>{"Blood/note", "Blood/splash2", "Blood/9", "Blood/10"}));
  EXPECT_TRUE(ListResources(ResourceKind::Picture, "None").empty());
  // secret.txt lies one level above the resources folder, so the first two paths would reach a
  // file that exists if steps upwards were followed.
  for (std::string path : {"../secret", "Blood/../../secret", "", "/etc/hostname", ".."}) {
    EXPECT_EQ(FindResource(ResourceKind::Text, path), "") << path;
    EXPECT_TRUE(ListResources(ResourceKind::Text, path).empty()) << path;
  }
  // The assets folder is shared by the whole process, so later tests need the old one back.
  SetAssetsFolder(before);
}

TEST(Credentials, WithoutKeyringNothingIsRememberedAndNobodyWaits) {
  // Points the session bus at a socket that doesn't exist, so the test behaves the same on a
  // desktop with a running keyring. The variable stays set for the rest of the process.
  setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent", 1);
  Stopwatch watch;
  RememberPassword("Anne", "secret");
  EXPECT_EQ(RecallPassword("anne"), std::nullopt);
  EXPECT_FALSE(HasKeyring());
  ForgetPassword("Anne");
  // The limit covers all four calls together.
  EXPECT_LT(watch.Seconds(), 2);
}

TEST(Process, LineReaderEndsWithItsInputAndWhenAsked) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  Stopwatch watch;
  {
    LineReader reader(ends[0]);
    // "kick" is split over two writes and must come out whole. "last" has no line break and is
    // handed over because the writing end closes.
    ASSERT_EQ(write(ends[1], "help\nki", 7), 7);
    ASSERT_EQ(write(ends[1], "ck\nlast", 7), 7);
    close(ends[1]);
    std::vector<std::string> lines;
    // Take returns nothing while no line is ready, so this asks again each millisecond and gives
    // up after five seconds.
    while (lines.size() < 3 && watch.Seconds() < 5) {
      if (auto line = reader.Take())
        lines.push_back(*line);
      else
        usleep(1000);
    }
    EXPECT_EQ(lines, (std::vector<std::string>{"help", "kick", "last"}));
  }
  close(ends[0]);

  ASSERT_EQ(pipe(ends), 0);
  watch.Restart();
  { LineReader silent(ends[0]); }
  EXPECT_LT(watch.Seconds(), 1);
  close(ends[0]);
  close(ends[1]);
}

TEST(Process, FiguresArePlausible) {
  ProcessFigures figures = ReadProcessFigures();
  EXPECT_GT(figures.processorSeconds, 0);
  EXPECT_GE(figures.threads, 1);
  EXPECT_GT(figures.privateMemory, 100'000);
  EXPECT_GT(figures.workingSet, figures.privateMemory);
}
