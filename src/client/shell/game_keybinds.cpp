/*
 * Loads, stores and applies the player's settings. VisitFields is the one list that pairs stored
 * keys with fields; ForceReload and Save walk it with a reader and a writer. Changing a field
 * applies nothing by itself: frame rate and window mode wait for their Apply methods.
 */
#include "client/shell/game_keybinds.h"

#include <algorithm>

#include "client/shell/login_manager.h"
#include "engine/draw/screen.h"
#include "engine/draw/stage.h"
#include "engine/ui/ui.h"
#include "engine/world.h"

// Without a graphics card, more would keep several cores busy for a picture that hardly moves.
static constexpr int loginFrameRate = 60;

GameKeybinds& GameKeybinds::Get() {
  // Reads the store when it is constructed, so each world's settings are loaded at their first
  // use.
  struct Loaded : GameKeybinds {
    Loaded() { ForceReload(); }
  };
  static PerWorld<Loaded> settings;
  return *settings;
}

// A new setting needs one line here to be both loaded and saved. A renamed key loses what players
// have stored under the old one. The settings are const when saving and writable when loading,
// hence the auto.
void GameKeybinds::VisitFields(auto& settings, auto&& visit) {
  visit("key_up", settings.MoveUp);
  visit("key_down", settings.MoveDown);
  visit("key_left", settings.MoveLeft);
  visit("key_right", settings.MoveRight);
  visit("key_focus", settings.Focus);
  visit("key_attack", settings.Attack);
  visit("key_mapjump", settings.MapJump);
  visit("key_repair", settings.Repair);
  visit("key_stopattack", settings.StopAttack);
  visit("key_forcemove", settings.ForceMove);
  visit("key_capture", settings.Capture);
  visit("snd_ambient", settings.AmbientVolume);
  visit("snd_cannon", settings.CannonVolume);
  visit("snd_repair", settings.RepairVolume);
  visit("gen_repaireffect", settings.RepairEffectEnabled);
  visit("gen_cannonfireeffect", settings.CannonFireEffectEnabled);
  visit("gen_fogeffect", settings.FogEffectEnabled);
  visit("cam_speed", settings.FreeCamSpeed);
  visit("gen_borderscroll", settings.BorderScrollEnabled);
  visit("gen_borderscroll_speed", settings.BorderScrollSpeed);
  visit("gen_borderscroll_thickness", settings.BorderScrollThickness);
  visit("gfx_fpscap", settings.FPSCap);
  visit("gfx_viewport", settings.ViewportSize);
  visit("gfx_fullscreen", settings.Fullscreen);
  visit("ui_scale", settings.UIScale);
}

void GameKeybinds::ForceReload() {
  struct {
    const KeyValueStore& store;
    void operator()(const char* key, int& value) { value = store.GetInt(key, value); }
    void operator()(const char* key, float& value) { value = store.GetFloat(key, value); }
    void operator()(const char* key, bool& value) { value = store.GetInt(key, value) == 1; }
  } read{World::Current().settings};
  *this = {};
  // Each reader passes the field's present value as the fallback. Since all fields were just
  // reset, a key that isn't stored gives the declared default and not an earlier value.
  VisitFields(*this, read);
  FPSCap = NormalizeFpsCap(FPSCap);
}

void GameKeybinds::Save() const {
  struct {
    KeyValueStore& store;
    // A bool also comes here, by promotion, and is stored as 0 or 1.
    void operator()(const char* key, int value) { store.SetInt(key, value); }
    void operator()(const char* key, float value) { store.SetFloat(key, value); }
  } write{World::Current().settings};
  VisitFields(*this, write);
  write.store.Save();
}

int GameKeybinds::NormalizeFpsCap(int cap) {
  // Both -1 and a cap outside the list, such as 75, become 0; 144 stays 144.
  return std::ranges::count(AllowedFpsCaps, cap) ? std::max(cap, 0) : 0;
}

void GameKeybinds::ApplyFrameRate() const {
  World& world = World::Current();
  // FPSCap is open to all, so a value set without NormalizeFpsCap is still brought between 30 and
  // MaxClientFpsCap.
  world.targetFrameRate = FPSCap <= 0 ? 0 : std::clamp(FPSCap, 30, MaxClientFpsCap);
  const bool isAtLogin = world.FindFirst<LoginManager>() && !LoginManager::IsGameplayReady();
  // The login screen only lowers the rate: 144 or no cap becomes 60, but 30 stays. This is decided
  // at the call, so it takes another one after login to lift the limit.
  if (isAtLogin && (FPSCap <= 0 || FPSCap > loginFrameRate)) world.targetFrameRate = loginFrameRate;
}

void GameKeybinds::ApplyWindowMode() const {
  if (Screen* screen = Stage::Get().GetScreen())
    screen->SetMode(Fullscreen ? Screen::Mode::FullScreen : Screen::Mode::Framed);
}

void GameKeybinds::ApplyStartupWindowMode() const {
  const KeyValueStore& store = World::Current().settings;
  // Asks the store, because the field holds a default even when nothing was saved.
  if (store.Has("gfx_fullscreen")) ApplyWindowMode();
  if (store.Has("gfx_fpscap")) ApplyFrameRate();
}

bool GameKeybinds::IsInputFieldFocused() { return Ui::Get().IsTyping(); }
