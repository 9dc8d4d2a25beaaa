#pragma once
#include <functional>
#include <initializer_list>
#include <vector>

#include "client/kit/element.h"

class GameKeybinds;
class SettingsMenu;
class Window;

// The settings window. What the player changes there counts at once, and is kept; the size of the
// interface changes when he lets go of its slider, which would run away from the pointer otherwise.
class SettingsCanvasUI : public Component {
 public:
  static SettingsCanvasUI* Instance();

  bool IsOpen() const;
  bool IsMouseOver() const;  // and it is open
  void Show();
  void Hide();
  void Toggle();

  void OnCreate() override;
  void OnUpdate() override;

 private:
  void OfferGeneral();
  void OfferKeys();
  void OfferSounds();
  void OfferGraphics();

  // Each control changes a setting, and shows it.
  enum class Unit { One, Percent };
  void OfferSlider(const char* row, auto setting, Unit unit = Unit::One);
  void OfferToggle(const char* toggle, bool GameKeybinds::*setting);
  void OfferChoice(const char* row, int GameKeybinds::*setting, std::initializer_list<int> values);
  void OfferKey(const char* row, int GameKeybinds::*setting);

  void Keep();  // what has been changed counts from now on, and after a restart
  void ShowValues() const;
  void ResetPage();
  Element Part(const char* name) const;
  SettingsMenu& Menu() const;

  Ref<Window> window;
  std::vector<std::function<void()>> views;  // each shows the present value of a setting

  int GameKeybinds::*asked = nullptr;  // the action whose new key the player is about to press
  uint64_t askedIn = 0;                // this frame, whose click doesn't count
};
