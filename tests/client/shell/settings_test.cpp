/*
 * Drives the settings window of a whole client through simulated mouse and key input and checks
 * what it shows, what it changes at once and what it stores. The fixture is itself a Harbour,
 * which has entered the world and opened the window before a test body runs. Its helpers each end
 * with a step, so that the client has handled the input before a test reads a label or setting.
 * The last test builds its own Harbour, because it must change a setting before the world is
 * entered.
 */
#include <unistd.h>

#include <fstream>
#include <nlohmann/json.hpp>
#include <thread>

#include "client/harbour.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/ping_display_ui.h"
#include "client/shell/settings_menu.h"
#include "client/shell/ui_configurator.h"
#include "client/view/viewport_frame_controller.h"
#include "engine/sound/sound_source.h"
#include "engine/ui/canvas.h"

namespace {

// The process id keeps test programs that run side by side from sharing one settings file.
const std::string file = Concat(testing::TempDir(), "tidewake_settings_", getpid());

nlohmann::json Stored(const std::string& path) {
  std::ifstream stream(path);
  // With exceptions turned off, a text that doesn't parse yields a discarded value instead of
  // throwing.
  return nlohmann::json::parse(stream, nullptr, false);
}

class SettingsTest : public testing::Test, protected Harbour {
 protected:
  SettingsTest() : Harbour(file) {
    EnterWorld();
    Click("settings");
  }
  ~SettingsTest() override { std::remove(file.c_str()); }

  void ClickPart(const std::string& row, const char* part) {
    Input::Get().Click(Element(row).FindBelow(part)->Get<RectTransform>()->ScreenBounds().Center());
    Step();
  }
  void Press(int key) {
    // The step between press and release gives the client a frame in which the key is down.
    Input::Get().Press(key);
    Step();
    Input::Get().Release(key);
    Step();
  }
  // Leaves the mouse button held, so that a test can look at the state in the middle of a drag;
  // Release() has to follow. A fraction outside 0 to 1 pulls the pointer past the slider's end.
  void Drag(const std::string& row, float to) {  // a fraction of the slider's way
    auto& handle = *Element(row).FindBelow("Handle")->Get<RectTransform>();
    // The handle's parent is the track. Its bounds are taken before the pointer moves, and the
    // target lies at the given fraction of its width and at half its height.
    const Rect way = handle.GetObject().Parent()->Get<RectTransform>()->ScreenBounds();
    Input& input = Input::Get();
    input.MoveMouse(handle.ScreenBounds().Center());
    input.Press(Key::Mouse0);
    Step();
    input.MoveMouse(way.At({to, 0.5f}));
    Step();
  }
  void Release() {
    Input::Get().Release(Key::Mouse0);
    Step();
  }
  std::string KeyOf(const char* row) {
    return Element(row).FindBelow("Button")->GetBelow<Text>(true)->GetText();
  }
  std::string ValueOf(const char* row) {
    return Element(row).FindBelow("Value")->Get<Text>()->GetText();
  }

  // Joins the sound names of the playing sources in the player's world; an empty result means
  // silence.
  std::string Playing() {
    std::string names;
    player.ForEach<SoundSource>([&](SoundSource& source) {
      if (source.IsPlaying()) names += source.sound;
    });
    return names;
  }

  // Bound once the Harbour base exists and before the constructor's body enters the world. It
  // stays with this client, which is why tests with a second world call Get() again.
  GameKeybinds& settings = GameKeybinds::Get();
};

// Changes settings on the window's pages, then compares the stored file with one that holds the
// usual values, entry by entry. The first client is still alive while its file is read, so nothing
// may depend on an orderly shutdown.
TEST_F(SettingsTest, EveryOneOutlastsAKilledClient) {
  for (const char* row :
       {"Slider_FreeCamSpeed", "Slider_BorderSpeed", "Slider_BorderThick", "Slider_UIScale"}) {
    Drag(row, 0.75f);
    Release();
  }
  for (const char* toggle :
       {"BorderScrollToggle", "RepairEffectToggle", "CannonFireEffectToggle", "FogEffectToggle"})
    Click(toggle);
  Click("TabControls");
  const std::string actions[] = {"up",         "down",   "left",    "right",   "focus",    "attack",
                                 "stopattack", "repair", "capture", "mapjump", "forcemove"};
  for (int i = 0; i < int(std::size(actions)); ++i) {
    ClickPart("KeyBtn_" + actions[size_t(i)], "Button");
    // Eleven actions share ten digits: the first and the last, up and forcemove, both get '0',
    // which is allowed.
    Press(Key::Digit0 + i % 10);
  }
  Click("TabSound");
  for (const char* row : {"Slider_Ambient", "Slider_Cannon", "Slider_Repair"}) {
    Drag(row, 0.25f);
    Release();
  }
  Click("TabGraphics");
  ClickPart("ViewportButtons", "Choice2");
  ClickPart("FpsButtons", "Choice5");
  Click("FullscreenToggle");
  Click("MsPingToggle");
  Click("OKBtn");
  EXPECT_FALSE(SettingsMenu::IsOpen());

  const std::string usualFile = file + ".usual", leftFile = file + ".left";
  {
    // A world with a fresh settings file has nothing but the usual values, so saving there writes
    // the list to compare with.
    World world({.settingsFile = usualFile});
    WorldScope scope(world);
    GameKeybinds::Get().Save();
  }
  const nlohmann::json usual = Stored(usualFile);
  // Guards the comparison below, which would pass without checking anything if the usual file were
  // empty.
  EXPECT_EQ(usual.size(), 25);
  // Waits up to 5 seconds, 500 times 10 ms, for the ping toggle, the last one clicked before OK.
  // The client isn't stepped meanwhile, so the write has to arrive without another frame.
  for (int i = 0; i < 500 && Stored(file).value("ui_show_ping", 0) != 1; ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  const nlohmann::json left = Stored(file);
  // An entry missing from the client's file falls back to the usual value and so fails as well.
  for (auto& [key, value] : usual.items()) EXPECT_NE(left.value(key, value), value) << key;

  // The temporary stream closes at the end of this statement, so the copy is complete before the
  // next client opens it. Working on a copy keeps the two living clients off each other's file.
  std::ofstream(leftFile) << left;
  Harbour next(leftFile);
  next.EnterWorld();
  EXPECT_EQ(GameKeybinds::Get().MoveUp, '0');
  EXPECT_EQ(next.player.targetFrameRate, 0);
  EXPECT_TRUE(next.IsShown("FrameUiImage"));
  EXPECT_TRUE(PingDisplayUI::IsEnabledByPreference());
  next.Click("settings");
  EXPECT_EQ(next.Element("Slider_UIScale").FindBelow("Value")->Get<Text>()->GetText(), "125%");
  EXPECT_EQ(next.Element("Slider_Ambient").FindBelow("Value")->Get<Text>()->GetText(), "25%");
  std::remove(usualFile.c_str());
  std::remove(leftFile.c_str());
}

// At most one button waits for a key. Clicking another hands the waiting on and gives the first
// its old label back, and Escape closes the window without binding anything.
TEST_F(SettingsTest, AKeyIsAskedForAndBound) {
  Click("TabControls");
  ClickPart("KeyBtn_repair", "Button");
  EXPECT_EQ(KeyOf("KeyBtn_repair"), ">> Press key <<");
  ClickPart("KeyBtn_attack", "Button");
  EXPECT_EQ(KeyOf("KeyBtn_repair"), "Q") << "another button asks now";
  EXPECT_EQ(KeyOf("KeyBtn_attack"), ">> Press key <<");
  Press('q');
  EXPECT_EQ(KeyOf("KeyBtn_attack"), "Q");
  EXPECT_EQ(settings.Repair, 'q') << "two actions may share a key";

  ClickPart("KeyBtn_forcemove", "Button");
  EXPECT_EQ(KeyOf("KeyBtn_forcemove"), ">> Press key <<") << "the click itself doesn't count";
  Press(Key::Mouse2);
  EXPECT_EQ(KeyOf("KeyBtn_forcemove"), "Middle mouse button");
  ClickPart("KeyBtn_focus", "Button");
  Press(Key::Escape);
  EXPECT_FALSE(SettingsMenu::IsOpen());
  // Comes after the window has closed: the focus button must have stopped waiting, or 'h' would
  // replace 'f'.
  Press('h');
  EXPECT_EQ(settings.Focus, 'f');
}

TEST_F(SettingsTest, TheInterfaceGrowsOnceItsSliderIsLetGo) {
  const auto width = [&] {
    return Element("SettingsPanel").Get<RectTransform>()->ScreenBounds().width;
  };
  // While the handle is held, the label already says 125% but the panel keeps its 1100 pixels.
  // Letting go scales it to 1100 * 1.25 = 1375.
  Drag("Slider_UIScale", 0.75f);
  EXPECT_EQ(ValueOf("Slider_UIScale"), "125%");
  EXPECT_FLOAT_EQ(width(), 1100);
  Release();
  EXPECT_NEAR(width(), 1375, 1);
}

TEST_F(SettingsTest, TheLayoutEditorTakesTheWindowsPlace) {
  Click("ConfiguratorBtn");
  EXPECT_TRUE(UIConfigurator::IsActive());
  EXPECT_FALSE(SettingsMenu::IsOpen());
}

TEST_F(SettingsTest, PercentagesRoundToEven) {
  // Both scales are exact in binary and give exact halves, 112.5 and 87.5. Rounding to even takes
  // the first down to 112 and the second up to 88, where rounding halves up would show 113%.
  for (auto [scale, shown] : {std::pair(1.125f, "112%"), {0.875f, "88%"}}) {
    settings.UIScale = scale;
    // The window is already open from the fixture, so it is closed and opened again to make the
    // slider take up the value written behind its back.
    Click("OKBtn");
    Click("settings");
    EXPECT_EQ(ValueOf("Slider_UIScale"), shown);
  }
}

TEST_F(SettingsTest, EachPageIsResetByItself) {
  // Unusual values on the other pages, which show whether a reset reaches further than its own
  // page.
  settings.FreeCamSpeed = 50;
  settings.Attack = 'r';
  settings.FPSCap = 30;
  EXPECT_EQ(Playing(), "det");
  Click("TabSound");
  // Pulls past the left end, so the slider stops at its lowest value and the sea falls silent.
  Drag("Slider_Ambient", -0.1f);
  Release();
  EXPECT_EQ(Playing(), "");
  Click("ResetBtn");
  EXPECT_EQ(ValueOf("Slider_Ambient"), "50%");
  EXPECT_EQ(Playing(), "") << "a muted sea stays so";
  EXPECT_EQ(settings.FreeCamSpeed, 50);

  Click("TabGraphics");
  Click("ResetBtn");
  EXPECT_EQ(player.targetFrameRate, 144);
  EXPECT_EQ(settings.Attack, 'r');
  Click("TabControls");
  Click("ResetBtn");
  EXPECT_EQ(KeyOf("KeyBtn_attack"), "Space");
  EXPECT_EQ(settings.FreeCamSpeed, 50);
  Click("TabGeneral");
  Click("ResetBtn");
  EXPECT_EQ(ValueOf("Slider_FreeCamSpeed"), "25");
}

TEST(ScrollingEdges, AreMarkedAtSeaAroundTheChosenView) {
  Harbour harbour;
  const Canvas& edges = *harbour.Element("BorderScrollArrowsCanvas").Get<Canvas>();
  EXPECT_FALSE(edges.IsEnabled());
  GameKeybinds& settings = GameKeybinds::Get();
  // Has to be set before EnterWorld(), as the comment beside it says; the bounds below are read
  // without another change of the view.
  settings.ViewportSize = 1;  // counts when the ship starts
  harbour.EnterWorld();
  EXPECT_TRUE(edges.IsEnabled());
  const Rect view = ViewportFrameController::GetViewportPixelBounds();
  EXPECT_NEAR(view.width, 763.8f, 0.1f);
  const Rect bar = harbour.Element("ArrowRight").Get<RectTransform>()->ScreenBounds();
  // The bar lies inside the view, flush with its right edge: it starts 22 pixels before that edge
  // and is 22 wide.
  EXPECT_NEAR(bar.x, view.Max().x - 22, 0.1f);
  EXPECT_NEAR(bar.width, 22, 0.1f);
  EXPECT_NEAR(bar.height, view.height, 0.1f);
  settings.BorderScrollEnabled = false;
  harbour.Step();
  EXPECT_FALSE(edges.IsEnabled());
}

}  // namespace
