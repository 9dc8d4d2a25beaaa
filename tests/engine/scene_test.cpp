/*
 * Writes small JSON templates and scenes into a temporary assets folder, loads them into a World
 * and checks the objects, components, references and messages that result. Three component types
 * registered here give the JSON something to name, and Lantern carries one field of each kind the
 * tests need. The path is the same throughout: Write puts files under the folder, LoadScenes
 * merges and builds them, and the test then looks the objects up in the world. Files must be
 * written before the load that reads them.
 */
#include "engine/scene.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "engine/fields.h"
#include "engine/log.h"
#include "engine/resources.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"

namespace {

struct Lantern : Component {
  float light = 1;
  std::string text;
  std::vector<int> colours;
  struct Hook {
    int size = 0;
    // Hook is no Component, yet it lists its fields the same way, so a JSON array of objects can
    // fill the hooks vector element by element.
    void Fields(FieldVisitor& field) { field("size", size); }
  };
  std::vector<Hook> hooks;
  Ref<Object> post;
  Ref<Lantern> next;
  // Filled by OnCreate and left out of Fields, so it shows what the creation step saw and not what
  // the JSON said.
  std::string seen;
  void Fields(FieldVisitor& field) override {
    field("light", light);
    field("text", text);
    field("colours", colours);
    field("hooks", hooks);
    field("post", post);
    field("next", next);
  }
  // Reads through next on purpose: the result is right only if the reference is already resolved
  // and the other Lantern already has its text. A null next adds nothing.
  void OnCreate() override { seen = text + (next ? next->text : ""); }
  void Snuff() { light = 0; }
};
struct Bell : Component {};
struct Crane : Component {};
// These objects register their types when the program starts, before a test runs, and so let JSON
// name them. A component type without one is refused on loading, as Lanturn is further down.
const Registered<Lantern> registered;
const Registered<Bell> registeredBell;
const Registered<Crane> registeredCrane;
// Ties the string that a button's action field holds to a member function, which then runs on a
// Lantern found from the button.
const OfferedOperation snuff("Lantern.Snuff", &Lantern::Snuff);

struct SceneTest : testing::Test {
  SceneTest() {
    folder =
        std::filesystem::temp_directory_path() / ("tidewake-scene-" + std::to_string(getpid()));
    SetAssetsFolder(folder);
  }
  ~SceneTest() {
    SetAssetsFolder("assets");
    std::filesystem::remove_all(folder);
  }
  // Creates the folders on the way and replaces a file that exists. The stream is a temporary, so
  // the text is flushed and closed when the statement ends, and a load on the next line sees all
  // of it.
  void Write(const std::filesystem::path& name, const char* text) {
    std::filesystem::create_directories((folder / name).parent_path());
    std::ofstream(folder / name) << text;
  }

  std::filesystem::path folder;
  World world;
  WorldScope scope{world};
};

// Left gives its own text but no light, so it keeps the template's 2. Its child entry Post matches
// the template's child by name and only switches it off, leaving the position at 0, 3, while Sign
// matches none and is added.
TEST_F(SceneTest, TemplatesAreLaidOverAndReferencesFound) {
  Write("templates/lamp.json", R"({"name": "Lamp", "components": [{"type": "Lantern", "light": 2,
      "text": "lamp", "post": "Post"}], "children": [{"name": "Post", "position": [0, 3]}]})");
  Write("scenes/quay.json", R"({"layers": ["NPC"], "objects": [
      {"template": "lamp", "name": "Left", "layer": "NPC",
       "components": [{"type": "Lantern", "text": "left", "colours": [1, 2], "next": "Right"}],
       "children": [{"name": "Post", "active": false}, {"name": "Sign"}]},
      {"template": "lamp", "name": "Right", "position": [5, 6]}]})");
  world.LoadScenes({"quay"});
  auto* left = world.FindAny("Left")->Get<Lantern>();
  EXPECT_EQ(left->light, 2);
  EXPECT_EQ(left->colours, (std::vector<int>{1, 2}));
  // Left's own text is "left"; Right sets none and has "lamp" from the template. Right stands
  // later in the scene, so this fails if objects are created one by one as they are read.
  EXPECT_EQ(left->seen, "leftlamp");  // everything is there when the creation steps run
  EXPECT_EQ(left->post.Get(), left->GetObject().Child("Post"));
  EXPECT_EQ(left->GetObject().Child("Post")->LocalPosition(), Vec3(0, 3));
  EXPECT_FALSE(left->post->IsActive());
  EXPECT_TRUE(left->GetObject().Child("Sign"));

  // A template is no part of the world, and each copy refers to its own parts.
  Object* lamp = world.Template("lamp");
  EXPECT_EQ(world.FindAll<Lantern>(true).size(), 2u);
  Object& copy = world.Instantiate(*lamp, {1, 2});
  EXPECT_EQ(copy.Get<Lantern>()->post.Get(), copy.Child("Post"));
  EXPECT_EQ(copy.Position(), Vec3(1, 2));
  // The template gives no next, so only its own text is seen.
  EXPECT_EQ(copy.Get<Lantern>()->seen, "lamp");
  EXPECT_EQ(world.Template("no such lamp"), nullptr);
}

// Files in a folder named like the template or scene are merged over it in order of their names.
// b.json is written before a.json so that order of writing can't pass for order of name: Bell from
// a.json must come before Crane from b.json.
TEST_F(SceneTest, AFolderLiesOverItsFile) {
  Write("templates/ship.json", R"({"name": "Ship", "Lantern": {"light": 2}})");
  Write("templates/ship/b.json", R"({"Crane": {}})");
  Write("templates/ship/a.json", R"({"Lantern": {"text": "oil"}, "Bell": {}, "children": [
      {"name": "Mast"}]})");
  Write("scenes/quay.json", R"({"objects": [{"template": "ship"}, {"name": "Shed"}]})");
  // The first entry names no template. It meets the Ship that quay.json already made and changes
  // that one, while Second is new and goes behind Shed. A file may hold an array, as here, or a
  // single object, as weather.json does.
  Write("scenes/quay/fleet.json", R"([{"name": "Ship", "position": [5, 6], "children": [
      {"name": "Mast", "Lantern": {}}]}, {"template": "ship", "name": "Second"}])");
  Write("scenes/quay/weather.json", R"({"name": "Rain"})");
  world.LoadScenes({"quay"});
  std::string names;
  for (Object* root : world.Roots()) names += root->name + " ";
  EXPECT_EQ(names, "Ship Shed Second Rain ");
  // The first Ship, the Second and the template itself must all show the merged result, so the
  // folder is laid over the template and not over one copy.
  for (Object* ship : {world.Roots()[0], world.Roots()[2], world.Template("ship")}) {
    std::string order;
    for (auto& component : ship->Components()) order += component->ClassName() + " ";
    EXPECT_EQ(order, "Lantern Bell Crane ");
    EXPECT_EQ(ship->Get<Lantern>()->light, 2);
    EXPECT_EQ(ship->Get<Lantern>()->text, "oil");
  }
  EXPECT_EQ(world.Roots()[0]->Position(), Vec3(5, 6));
  // Mast comes from a.json in the template's folder, and the scene's folder adds a Lantern to it.
  EXPECT_TRUE(world.Roots()[0]->Child("Mast")->Get<Lantern>());
}

// Each case is a scene that can't be loaded, with a part of the message it must give. The message
// must also hold the scene's name, so that whoever wrote the JSON finds the file.
TEST_F(SceneTest, FaultsNameTheirPlace) {
  Write("templates/lamp.json", R"({"name": "Lamp", "Lantern": {"light": 1}})");
  const std::pair<const char*, const char*> cases[] = {
      {R"({"objects": [{"name": "A", "Lanturn": {}}]})", "no such component: Lanturn"},
      {R"({"objects": [{"template": "lamp", "Lantern": {"light": "x"}}]})",
       "object \"Lamp\", Lantern: field \"light\": "},
      {R"({"objects": [{"name": "A", "Lantern": {"post": "B"}}]})", "missing object: B"},
      {R"({"objects": [{"name": "A", "Lantern": {"next": "C"}}, {"name": "C"}]})",
       "refers to \"C\", which has no Lantern"},
      {R"({"objects": [)", ""}};
  for (auto& [text, expected] : cases) {
    Write("scenes/broken.json", text);
    // A world of its own for each case keeps objects left by a failed load out of the next one.
    World fresh;
    try {
      fresh.LoadScenes({"broken"});
      // Reached only if the load did not throw. An exception of another type isn't caught below
      // and fails the test too.
      ADD_FAILURE() << text;
    } catch (const std::runtime_error& error) {
      EXPECT_NE(std::string(error.what()).find(expected), std::string::npos) << error.what();
      EXPECT_NE(std::string(error.what()).find("broken"), std::string::npos) << error.what();
    }
  }
}

// A misspelt field is logged and the load goes on, unlike the faults above. The three misspellings
// sit in a template's child, in a file of the template's folder and in the second element of an
// array inside a scene.
TEST_F(SceneTest, UnknownFieldsAreNamed) {
  Write("templates/lamp.json", R"({"name": "Lamp", "Lantern": {"light": 1}, "children": [
      {"name": "Post", "postion": [1, 2]}]})");
  Write("templates/lamp/wick.json", R"({"Lantern": {"lihgt": 1}})");
  Write("scenes/quay.json", R"({"objects": [{"name": "Quay", "children": [{"template": "lamp",
      "Lantern": {"hooks": [{"size": 1}, {"size": 2, "szie": 2}]}}]}]})");
  LogCapture log;
  world.LoadScenes({"quay"});
  for (const char* line : {"templates/lamp.json: object \"Post\" has an unknown field: postion",
                           "object \"Quay/Lamp\", Lantern: unknown field \"lihgt\" (",
                           "object \"Quay/Lamp\", Lantern: unknown field \"szie\" ("})
    EXPECT_TRUE(log.Contains(line)) << line;
  // The message must point at the file that holds the mistake, here the one in the folder and not
  // lamp.json.
  EXPECT_TRUE(log.Contains("templates/lamp/wick.json)"));
  // One line for each mistake and none besides, so nothing is reported twice.
  EXPECT_EQ(log.Lines().size(), 3u);
}

TEST_F(SceneTest, ButtonsNameTheirActions) {
  Write("templates/dialog.json",
        R"({"name": "Dialog", "Lantern": {"light": 3}, "children": [
             {"name": "Close", "Button": {"hides": "Text", "action": "Lantern.Snuff"}},
             {"name": "Text"}]})");
  // Second's Close lays only shows over the template's Button, so hides and action must survive
  // from the template.
  Write("scenes/world.json", R"({"objects": [{"name": "Screen", "children": [
             {"template": "dialog", "name": "First"},
             {"template": "dialog", "name": "Second", "Lantern": {"text": "oil"},
              "children": [{"name": "Close", "Button": {"shows": "First"}}]}]}]})");
  world.LoadScenes({"world"});
  Object& first = *world.FindActive("First");
  Object& second = *world.FindActive("Second");
  first.SetActive(false);
  // One click does three things: shows First, hides the Text in its own dialog and snuffs its own
  // dialog's Lantern. First has a Text and a Lantern of the same names, and its light must stay 3
  // while Second's falls to 0.
  second.Child("Close")->Get<Button>()->Click();
  EXPECT_TRUE(first.IsActive());
  EXPECT_TRUE(first.Child("Text")->IsActive());
  EXPECT_FALSE(second.Child("Text")->IsActive());
  EXPECT_EQ(first.Get<Lantern>()->light, 3);
  EXPECT_EQ(second.Get<Lantern>()->light, 0);
  EXPECT_EQ(second.Get<Lantern>()->text, "oil");

  Write("scenes/world.json", R"({"objects": [{"name": "B", "Button": {"action": "No.One"}}]})");
  // An action nobody offers stops the load, so the mistake shows before anyone clicks.
  EXPECT_THROW(world.LoadScenes({"world"}), std::runtime_error);
}

}  // namespace
