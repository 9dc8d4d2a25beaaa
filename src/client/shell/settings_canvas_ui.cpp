/*
 * Binds the controls of the settings window to members of GameKeybinds by pointers to members. The
 * Offer methods, run once from OnCreate, add a handler that writes the setting and a function in
 * views that reads it back, so that ShowValues can bring the whole window up to date. Toggles,
 * choices and new keys call Keep at once, sliders when they are released. A new key takes two
 * steps: a click sets asked, and OnUpdate waits for the key in a later frame.
 */
#include "client/shell/settings_canvas_ui.h"

#include "client/kit/tabs.h"
#include "client/kit/window.h"
#include "client/shell/game_keybinds.h"
#include "client/shell/ping_display_ui.h"
#include "client/shell/settings_menu.h"
#include "client/shell/ui_configurator.h"
#include "engine/input.h"
#include "engine/numbers.h"
#include "engine/text.h"
#include "engine/ui/operation.h"
#include "engine/ui/value_controls.h"
#include "engine/world.h"

static const Registered<SettingsCanvasUI> registered;
static const OfferedOperation toggle("SettingsCanvasUI.Toggle", &SettingsCanvasUI::Toggle);

SettingsCanvasUI* SettingsCanvasUI::Instance() {
  return World::Current().FindFirst<SettingsCanvasUI>();
}

// The window is null until OnCreate has found it, and counts as closed so long.
bool SettingsCanvasUI::IsOpen() const { return window && window->IsOpen(); }

bool SettingsCanvasUI::IsMouseOver() const {
  return IsOpen() && window->Get<RectTransform>()->Contains(Input::Get().MousePosition());
}

void SettingsCanvasUI::Show() { window->Open(); }
void SettingsCanvasUI::Hide() { window->Close(); }
void SettingsCanvasUI::Toggle() { window->Toggle(); }

void SettingsCanvasUI::OnCreate() {
  window = GetObject().GetBelow<Window>(true);
  // Settings can change while the window is closed, so the controls are read afresh on opening.
  window->opened.Add(*this, [this] { ShowValues(); });
  window->closed.Add(*this, [this] {
    // Cleared before Keep shows the values, or the key's button would still ask for a key when the
    // window opens again.
    asked = nullptr;
    Keep();
  });
  OfferGeneral();
  OfferKeys();
  OfferSounds();
  OfferGraphics();
  Part("ResetBtn").Click(*this, [this] { ResetPage(); });
  Part("OKBtn").Click(*this, [this] { Hide(); });
}

void SettingsCanvasUI::OfferGeneral() {
  OfferSlider("Slider_FreeCamSpeed", &GameKeybinds::FreeCamSpeed);
  OfferSlider("Slider_BorderSpeed", &GameKeybinds::BorderScrollSpeed);
  OfferSlider("Slider_BorderThick", &GameKeybinds::BorderScrollThickness);
  OfferSlider("Slider_UIScale", &GameKeybinds::UIScale, Unit::Percent);
  OfferToggle("BorderScrollToggle", &GameKeybinds::BorderScrollEnabled);
  OfferToggle("RepairEffectToggle", &GameKeybinds::RepairEffectEnabled);
  OfferToggle("CannonFireEffectToggle", &GameKeybinds::CannonFireEffectEnabled);
  OfferToggle("FogEffectToggle", &GameKeybinds::FogEffectEnabled);
  Part("ConfiguratorBtn").Click(*this, [this] {
    Hide();
    UIConfigurator::Open();
  });
}

void SettingsCanvasUI::OfferKeys() {
  OfferKey("KeyBtn_up", &GameKeybinds::MoveUp);
  OfferKey("KeyBtn_down", &GameKeybinds::MoveDown);
  OfferKey("KeyBtn_left", &GameKeybinds::MoveLeft);
  OfferKey("KeyBtn_right", &GameKeybinds::MoveRight);
  OfferKey("KeyBtn_focus", &GameKeybinds::Focus);
  OfferKey("KeyBtn_attack", &GameKeybinds::Attack);
  OfferKey("KeyBtn_stopattack", &GameKeybinds::StopAttack);
  OfferKey("KeyBtn_repair", &GameKeybinds::Repair);
  OfferKey("KeyBtn_capture", &GameKeybinds::Capture);
  OfferKey("KeyBtn_mapjump", &GameKeybinds::MapJump);
  OfferKey("KeyBtn_forcemove", &GameKeybinds::ForceMove);
}

void SettingsCanvasUI::OfferSounds() {
  OfferSlider("Slider_Ambient", &GameKeybinds::AmbientVolume, Unit::Percent);
  OfferSlider("Slider_Cannon", &GameKeybinds::CannonVolume, Unit::Percent);
  OfferSlider("Slider_Repair", &GameKeybinds::RepairVolume, Unit::Percent);
  // A second handler beside the one of OfferSlider, so that the sea follows the slider while it
  // moves. ApplyAmbientVolume also pauses the sea at 0 and starts it again, which SetVolumes
  // doesn't. The cannons need no such handler, as each shot reads its volume anew.
  Part("Slider_Ambient").Get<Slider>()->changed.Add(*this, [this](float volume) {
    Menu().ApplyAmbientVolume(volume);
  });
  // SetVolumes reads the setting and not the slider, so this has to run after the handler from
  // OfferSlider has stored the value.
  Part("Slider_Repair").Get<Slider>()->changed.Add(*this, [this](float) { Menu().SetVolumes(); });
}

void SettingsCanvasUI::OfferGraphics() {
  OfferChoice("ViewportButtons", &GameKeybinds::ViewportSize, {0, 1, 2, 3, 4, 5});
  OfferChoice("FpsButtons", &GameKeybinds::FPSCap, {30, 60, 120, 144, 240, 0});
  OfferToggle("FullscreenToggle", &GameKeybinds::Fullscreen);
  const Ref<::Toggle> ping = Part("MsPingToggle").Get<::Toggle>();
  // This preference belongs to PingDisplayUI and not to GameKeybinds, so OfferToggle can't serve
  // it and Keep isn't called.
  ping->changed.Add(*this, &PingDisplayUI::SetPlayerPreference);
  views.push_back([ping] { ping->SetOn(PingDisplayUI::IsEnabledByPreference(), false); });
}

void SettingsCanvasUI::OfferSlider(const char* name, auto setting, Unit unit) {
  const Element row = Part(name), label = row("Value");
  const Ref<Slider> slider = row.Get<Slider>();
  slider->changed.Add(*this, [this, setting](float value) {
    auto& changed = GameKeybinds::Get().*setting;
    // The setting's own type decides what is kept: in an int setting 2.7 becomes 2, and ShowValues
    // then puts the slider on 2 as well.
    changed = std::decay_t<decltype(changed)>(value);
    ShowValues();
  });
  // While the slider moves, just the value in memory changes; saving and applying wait for this.
  slider->released.Add(*this, [this] { Keep(); });
  views.push_back([=] {
    const auto value = float(GameKeybinds::Get().*setting);
    // This runs within the slider's own changed handler, so it must not announce a change again,
    // or the two would call each other without end.
    slider->SetValue(value, false);
    // Percentages are stored as fractions, and halves go to the even number: 0.125 gives 12.5 and
    // shows 12%, 0.375 gives 37.5 and shows 38%.
    label.Say(unit == Unit::Percent ? Concat(RoundHalfEven(value * 100), '%')
                                    : Concat(RoundHalfEven(value)));
  });
}

void SettingsCanvasUI::OfferToggle(const char* name, bool GameKeybinds::*setting) {
  const Ref<::Toggle> toggle = Part(name).Get<::Toggle>();
  toggle->changed.Add(*this, [this, setting](bool isOn) {
    GameKeybinds::Get().*setting = isOn;
    Keep();
  });
  views.push_back([=] { toggle->SetOn(GameKeybinds::Get().*setting, false); });
}

void SettingsCanvasUI::OfferChoice(const char* name, int GameKeybinds::*setting,
                                   std::initializer_list<int> values) {
  const Element choices = Part(name)("Choices");
  for (size_t i = 0; i < values.size(); ++i) {
    // Buttons and values are matched by position, so "Choices" needs at least as many children as
    // there are values. In "FpsButtons" the third child sets 120.
    const Element button = choices.Get()->Children()[i];
    // Copied for the handlers, since the array behind the initializer list doesn't outlive the
    // call.
    const int value = values.begin()[i];
    button.Click(*this, [=, this] {
      GameKeybinds::Get().*setting = value;
      Keep();
    });
    // A stored value that isn't among the choices leaves all the buttons unselected.
    views.push_back([=] { button.Select(GameKeybinds::Get().*setting == value); });
  }
}

void SettingsCanvasUI::OfferKey(const char* name, int GameKeybinds::*setting) {
  const Element button = Part(name)("Button");
  button.Click(*this, [=, this] {
    // One question is open at a time: a click on another key's button replaces it, and ShowValues
    // gives the former button its key name back.
    asked = setting;
    askedIn = GetWorld().frame;
    ShowValues();
  });
  views.push_back([=, this] {
    button.Say(asked == setting ? ">> Press key <<" : Key::NameOf(GameKeybinds::Get().*setting));
  });
}

// Escape closes the window, and the old key stays.
void SettingsCanvasUI::OnUpdate() {
  // The action ForceMove accepts mouse buttons, so the very click that asks for its key could
  // otherwise be taken as the answer.
  if (!asked || askedIn == GetWorld().frame) return;
  const int key = Input::Get().FirstWentDown();
  const bool isClick = key == Key::Mouse0 || key == Key::Mouse1;
  // Returning here leaves asked as it is, so the wait goes on. Mouse0 and Mouse1 are refused for
  // the other actions, as the player needs them to click in the window.
  if (key == Key::None || key == Key::Escape || (isClick && asked != &GameKeybinds::ForceMove))
    return;
  // The exchange ends the question before Keep shows the values, so the button shows the new key
  // and not the prompt.
  GameKeybinds::Get().*std::exchange(asked, nullptr) = key;
  Keep();
}

void SettingsCanvasUI::Keep() {
  GameKeybinds::Get().Save();
  // Applied whatever has changed, as Keep isn't told which setting it was.
  SettingsMenu::ApplyScreenSettings();
  ShowValues();
}

void SettingsCanvasUI::ShowValues() const {
  for (auto& show : views) show();
}

void SettingsCanvasUI::ResetPage() {
  // The order must be that of the window's tabs, as Current is the index: 0 general, 1 controls, 2
  // sound, 3 graphics. A new tab needs its entry here.
  static constexpr void (SettingsMenu::*resets[])() = {
      &SettingsMenu::ResetGeneralDefaultsPublic, &SettingsMenu::ResetControlsDefaultsPublic,
      &SettingsMenu::ResetSoundDefaultsPublic, &SettingsMenu::ResetGraphicsDefaultsPublic};
  (Menu().*resets[window->Get<Tabs>()->Current()])();
  ShowValues();
}

Element SettingsCanvasUI::Part(const char* name) const { return Element(GetObject())(name); }

// Needs a SettingsMenu in the same world by the time a page is reset or the ambient or repair
// slider moves.
SettingsMenu& SettingsCanvasUI::Menu() const { return *GetWorld().FindFirst<SettingsMenu>(); }
