#pragma once

// The player's settings and key bindings. Keys and mouse buttons are codes of engine/key_codes.h.
// Whoever changes something here calls Save.
class GameKeybinds {
 public:
  static GameKeybinds& Get();  // of the current world; read from the user's store at first use

  int MoveUp = 'w', MoveDown = 's', MoveLeft = 'a', MoveRight = 'd';  // the free camera
  int Focus = 'f';  // between the free camera and the own ship
  int Attack = ' ', StopAttack = 'x', Repair = 'q', Capture = 'c';
  int MapJump = 'e';
  int ForceMove = 324;  // the right mouse button: sail there, whatever is under the pointer

  float AmbientVolume = 0.5f, CannonVolume = 1, RepairVolume = 1;  // 0 to 1
  bool RepairEffectEnabled = true, CannonFireEffectEnabled = true, FogEffectEnabled = true;

  float FreeCamSpeed = 25;  // world units a second
  bool BorderScrollEnabled = true;
  float BorderScrollSpeed = 20;
  int BorderScrollThickness = 22;  // pixels

  static constexpr int MaxClientFpsCap = 1000;
  static constexpr int AllowedFpsCaps[] = {-1, 0, 30, 60, 120, 144, 240, 360, 500, 1000};
  int FPSCap = 144;      // 0 = none
  int ViewportSize = 5;  // 5 = the whole window, otherwise a framed view
  bool Fullscreen = false;
  float UIScale = 1;

  void ForceReload();
  void Save() const;

  static int NormalizeFpsCap(int cap);  // 0 for a cap that the player can't choose
  void ApplyFrameRate() const;
  void ApplyWindowMode() const;
  // Before the first scene: what the player once saved. A new player keeps the platform's window.
  void ApplyStartupWindowMode() const;

  // Keys then belong to a text and not to the game.
  static bool IsInputFieldFocused();

 private:
  static void VisitFields(auto& settings, auto&& visit);
};
